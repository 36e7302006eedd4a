/** Reads font files. One that can't be read has no faces. */
import { closeSync, fstatSync, openSync, readSync } from "node:fs";
import { clamp, orElse } from "../../../shared/index.ts";
import { extractFaceFrom, type FontSource } from "./sfnt/extract-face.ts";
import { type FaceDirEntry, readFaceDirFrom } from "./sfnt/face-directory.ts";

export interface FaceLocation {
  readonly path: string;
  readonly offset: number;
}

export type InstalledFace = FaceDirEntry & FaceLocation;

/**
 * Reads only the table directories and names of a file: a few kilobytes, although the file can have tens of megabytes.
 */
export function facesInFile(path: string): InstalledFace[] {
  return orElse(() => readFileFaceDir(path), []).map((face) => ({ ...face, path }));
}

function readFileFaceDir(path: string): FaceDirEntry[] {
  return withFile(path, ({ size, copy }) =>
    readFaceDirFrom((offset, length) => {
      const bytes = Buffer.allocUnsafe(clamp(size - offset, 0, length));
      copy(bytes, offset);
      return bytes;
    }),
  );
}

/** Reads a face as a separate font file. */
export function readFaceBytes({ path, offset }: FaceLocation): Uint8Array | undefined {
  return orElse(() => withFile(path, (file) => extractFaceFrom(file, offset)), undefined);
}

function withFile<Answer>(path: string, use: (file: FontSource) => Answer): Answer {
  const file = openSync(path, "r");
  const copy = (target: Buffer, offset: number) => {
    for (let done = 0; done < target.length; ) {
      const count = readSync(file, target, done, target.length - done, offset + done);
      if (count === 0) throw new RangeError("The font file has been cut short");
      done += count;
    }
  };
  try {
    return use({ size: fstatSync(file).size, copy });
  } finally {
    closeSync(file);
  }
}
