export interface WavFormat {
	sampleRate: number;
	channels: number;
	sampleBytes: number;
	dataBytes: number;
}

/** All that stands before the samples of a WAV file with whole numbers. */
export function wavHeader({ sampleRate, channels, sampleBytes, dataBytes }: WavFormat): Buffer {
	const frameBytes = channels * sampleBytes;
	const header = Buffer.alloc(44);
	header.write("RIFF", 0);
	header.writeUInt32LE(header.length - 8 + dataBytes, 4);
	header.write("WAVEfmt ", 8);
	header.writeUInt32LE(16, 16);
	header.writeUInt16LE(1, 20);
	header.writeUInt16LE(channels, 22);
	header.writeUInt32LE(sampleRate, 24);
	header.writeUInt32LE(sampleRate * frameBytes, 28);
	header.writeUInt16LE(frameBytes, 32);
	header.writeUInt16LE(sampleBytes * 8, 34);
	header.write("data", 36);
	header.writeUInt32LE(dataBytes, 40);
	return header;
}
