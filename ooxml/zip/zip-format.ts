/**
 * The fixed records of a ZIP file. The container is read and written here and only the compression is left to zlib:
 * JavaScript ZIP libraries inflate real decks six times slower, and can't be stopped when an entry outgrows its size.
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

/** The most that a file without the ZIP64 records can count. */
export const MAX_ENTRIES = 0xffff;

/** An entry as it lies in its archive. */
export interface ListedEntry {
  readonly path: string;
  readonly deflated: boolean;
  readonly data: Uint8Array;
  /** Size and checksum are those of the content, not of `data`. */
  readonly size: number;
  readonly crc: number;
}
