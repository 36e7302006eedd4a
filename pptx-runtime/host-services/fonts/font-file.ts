/** Reading font files from disk. A file that cannot be read has no faces. */
import { closeSync, fstatSync, openSync, readFileSync, readSync } from "node:fs";
import { clamp } from "../../../shared/index.ts";
import { attempt } from "../attempt.ts";
import { extractFace } from "./sfnt/extract-face.ts";
import { type FaceDirEntry, readFaceDirFrom } from "./sfnt/face-directory.ts";

export interface FaceLocation {
  readonly path: string;
  readonly offset: number;
}

export type InstalledFace = FaceDirEntry & FaceLocation;

/** Reads the table directories and name tables only: a few kilobytes of what may be tens of megabytes. */
export function facesInFile(path: string): InstalledFace[] {
  return attempt(() => readFileFaceDir(path))?.map((face) => ({ ...face, path })) ?? [];
}

function readFileFaceDir(path: string): FaceDirEntry[] {
  const file = openSync(path, "r");
  try {
    const { size } = fstatSync(file);
    return readFaceDirFrom((offset, length) => {
      const bytes = Buffer.allocUnsafe(clamp(size - offset, 0, length));
      return bytes.subarray(0, readSync(file, bytes, 0, bytes.length, offset));
    });
  } finally {
    closeSync(file);
  }
}

/** A face as a font of its own. */
export function readFaceBytes({ path, offset }: FaceLocation): Uint8Array | undefined {
  return attempt(() => extractFace(readFileSync(path), offset));
}
