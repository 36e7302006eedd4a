/** What people paste while the caret is in a text, and mean for the slide. */
import { emptyContent } from "../arrange/index.ts";
import { pictureOfFile } from "../drawing/index.ts";
import { currentSlide, editor, selectedNode } from "../editor/index.ts";
import { insertPicture } from "../pictures/index.ts";
import { inTurn } from "../slides/index.ts";
import { insertCopiedCells } from "../tables/index.ts";
import { copiedCells, type PasteTaker } from "../text/index.ts";
import { pasteCopied } from "./paste.ts";

export const pasteIntoText: PasteTaker = (data, isTextEmpty) => {
  const state = editor.getState();
  const slide = currentSlide(state);
  if (state.master || !slide) return undefined;
  const text = data.getData("text/plain");
  const cells = copiedCells(text);
  // Cells take the place of a placeholder that waits for content. In any other text, they are text.
  const isAwaited = isTextEmpty && emptyContent(slide) === selectedNode(state);
  if (cells && cells.length > 1 && isAwaited) return () => insertCopiedCells(cells);
  const picture = text ? undefined : [...data.files].find(({ type }) => type.startsWith("image/"));
  if (picture) return () => inTurn(async () => insertPicture(await pictureOfFile(picture)));
  // Slides and elements stay in the main process, and the browser sees nothing of them.
  return data.types.length === 0 ? pasteCopied : undefined;
};
