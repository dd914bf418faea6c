/* Prints the frames that libltc hears in a mono WAV file of 48 kHz and 16 bits: timecode, first sample, polarity. */
#include <ltc.h>
#include <stdio.h>
#include <stdlib.h>

enum { HEADER_BYTES = 44, SAMPLE_RATE = 48000, BLOCK = 4800 };

static void hear(LTCDecoder *decoder, short *samples, size_t count, long long position, enum LTC_TV_STANDARD standard) {
	LTCFrameExt heard;
	SMPTETimecode time;
	ltc_decoder_write_s16(decoder, samples, count, position);
	while (ltc_decoder_read(decoder, &heard)) {
		LTCFrame corrected = heard.ltc;
		ltc_frame_set_parity(&corrected, standard);
		int isEven = corrected.biphase_mark_phase_correction == heard.ltc.biphase_mark_phase_correction &&
			corrected.binary_group_flag_bit2 == heard.ltc.binary_group_flag_bit2;
		ltc_frame_to_time(&time, &heard.ltc, 0);
		printf("%02d:%02d:%02d:%02d %lld %s\n", time.hours, time.mins, time.secs, time.frame, heard.off_start,
			isEven ? "even" : "odd");
	}
}

int main(int count, char **arguments) {
	FILE *file = count == 3 ? fopen(arguments[1], "rb") : NULL;
	if (!file || fseek(file, HEADER_BYTES, SEEK_SET) != 0) return 1;
	int fps = atoi(arguments[2]);
	enum LTC_TV_STANDARD standard = fps == 25 ? LTC_TV_625_50 : fps == 24 ? LTC_TV_FILM_24 : LTC_TV_525_60;
	LTCDecoder *decoder = ltc_decoder_create(SAMPLE_RATE / fps, 64);

	short samples[BLOCK];
	short last = 0;
	long long position = 0;
	size_t length;
	while ((length = fread(samples, sizeof *samples, BLOCK, file)) > 0) {
		last = samples[length - 1];
		hear(decoder, samples, length, position, standard);
		position += length;
	}
	/* Only an edge tells that the last bit is over. */
	for (int index = 0; index < BLOCK; index += 1) samples[index] = -last;
	hear(decoder, samples, BLOCK, position, standard);
	return 0;
}
