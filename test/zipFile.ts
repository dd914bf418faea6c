import { crc32, deflateRawSync } from "node:zlib";

export interface ZipEntry {
	name: string;
	data?: Uint8Array;
	/** What the archive says instead of the truth. */
	declaredSize?: number;
	declaredChecksum?: number;
	stored?: boolean;
	/** The upper half of the external attributes; 0o120777 is a link. */
	unixMode?: number;
	encrypted?: boolean;
	/** Has no data of its own, but that of the entry before. */
	sharesData?: boolean;
}

/** An archive that can also say what no honest program writes. */
export function zipFile(entries: readonly ZipEntry[]): Buffer {
	const files: Buffer[] = [];
	const directory: Buffer[] = [];
	let offset = 0;
	let start = 0;
	for (const entry of entries) {
		const { data = new Uint8Array(), stored = false, unixMode = 0, encrypted = false } = entry;
		const name = Buffer.from(entry.name);
		const packed = stored ? data : deflateRawSync(data);
		const common = Buffer.alloc(26);
		common.writeUInt16LE(20, 0);
		common.writeUInt16LE(encrypted ? 1 : 0, 2);
		common.writeUInt16LE(stored ? 0 : 8, 4);
		common.writeUInt32LE(entry.declaredChecksum ?? crc32(data), 10);
		common.writeUInt32LE(packed.length, 14);
		const size = entry.declaredSize ?? data.length;
		const isLarge = size >= 0xffffffff;
		common.writeUInt32LE(isLarge ? 0xffffffff : size, 18);
		common.writeUInt16LE(name.length, 22);
		const file = Buffer.concat([Buffer.from("PK\x03\x04"), common, name, packed]);
		if (!entry.sharesData) start = offset;
		common.writeUInt16LE(isLarge ? 12 : 0, 24);
		const place = Buffer.alloc(14);
		place.writeUInt32LE(unixMode * 0x10000, 6);
		place.writeUInt32LE(start, 10);
		const largeSize = Buffer.alloc(isLarge ? 12 : 0);
		if (isLarge) {
			largeSize.writeUInt16LE(1, 0);
			largeSize.writeUInt16LE(8, 2);
			largeSize.writeBigUInt64LE(BigInt(size), 4);
		}
		directory.push(Buffer.from("PK\x01\x02\x14\x03"), common, place, name, largeSize);
		files.push(file);
		offset += file.length;
	}
	const directoryBytes = Buffer.concat(directory);
	const end = Buffer.alloc(18);
	end.writeUInt16LE(entries.length, 4);
	end.writeUInt16LE(entries.length, 6);
	end.writeUInt32LE(directoryBytes.length, 8);
	end.writeUInt32LE(offset, 12);
	return Buffer.concat([...files, directoryBytes, Buffer.from("PK\x05\x06"), end]);
}
