/** Picture files that are dropped on the stage. Any other drop keeps its default handling. */
import type { DragEvent } from "react";
import { pictureOfFile } from "../drawing/index.ts";
import { canEditSlide, editor, type Point, reportFailure } from "../editor/index.ts";
import { insertPicture } from "./insert-picture.ts";

const isImage = ({ type }: { readonly type: string }) => type.startsWith("image/");

export function allowPictureDrop(event: DragEvent): void {
  if (canEditSlide(editor.getState()) && [...event.dataTransfer.items].some(isImage)) event.preventDefault();
}

/** Inserts the dropped pictures at a point of the slide. If one of them fails, the others are inserted all the same. */
export async function dropPictures(event: DragEvent, point: Point): Promise<void> {
  const files = [...event.dataTransfer.files].filter(isImage);
  const asked = editor.getState();
  if (files.length === 0 || !canEditSlide(asked)) return;
  event.preventDefault();
  for (const file of files) {
    await pictureOfFile(file)
      .then((source) => insertPicture(source, point, asked))
      .catch(reportFailure);
  }
}
