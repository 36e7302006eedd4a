/**
 * The records of ZIP files. The container is read and written here, and only the compression is done by zlib: ZIP
 * libraries in JavaScript are six times slower, and can't stop when an entry exceeds its size.
 */

export const LOCAL_HEADER = { signature: 0x04034b50, size: 30 } as const;
export const DIRECTORY_HEADER = { signature: 0x02014b50, size: 46 } as const;
export const DIRECTORY_END = { signature: 0x06054b50, size: 22 } as const;
export const ZIP64_LOCATOR = { signature: 0x07064b50, size: 20 } as const;
export const ZIP64_EXTRA_ID = 0x0001;

export const STORED = 0;
export const DEFLATED = 8;

export const FLAG_ENCRYPTED = 0x0001;
export const FLAG_UTF8_NAME = 0x0800;

/** The highest numbers of files without ZIP64 records. */
export const MAX_ENTRIES = 0xffff;

/** An entry as it is stored in its archive. */
export interface ListedEntry {
  readonly path: string;
  readonly deflated: boolean;
  readonly data: Uint8Array;
  /** The size and the checksum of the uncompressed content. */
  readonly size: number;
  readonly crc: number;
}
