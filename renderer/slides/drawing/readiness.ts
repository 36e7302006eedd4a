/** Waits for the pictures and fonts of slides. Without them, a slide can be painted, but looks wrong. */
import { useLayoutEffect, useReducer } from "react";
import { collectSlideImageUrls } from "../../../pptx-runtime/paint/index.ts";
import type { RenderNode, RenderSlide, TextLayout } from "../../../pptx-runtime/render/portable.ts";
import { syncDocumentFonts } from "./document-fonts.ts";
import { pictures, smallPictures } from "./page-surface.ts";
import type { PictureHold } from "./picture-store.ts";

const seenFaces = new Set<string>();

/**
 * Loads the fonts of slides with a face that is new to the page. It may be new on the host's list too, since the host
 * learns of a face when it first measures with it.
 */
function syncNewFaces(slides: readonly RenderSlide[]): void {
  const known = seenFaces.size;
  for (const slide of slides) for (const face of facesOf(slide)) seenFaces.add(face);
  if (seenFaces.size > known) void syncDocumentFonts();
}

/**
 * Fetches what the slides need, and calls `repaint` whenever some of it arrives. Returns a function that stops
 * watching.
 */
export function watchSlides(slides: readonly RenderSlide[], repaint: () => void, isSmall = false): () => void {
  const urls = collectSlideImageUrls(slides);
  const inFull = isSmall ? collectSlideImageUrls(slides, { onlyRepeated: true }) : urls;
  const shrunk = [...urls].filter((url) => !inFull.has(url));
  const holds = [pictures.hold(inFull, repaint), smallPictures.hold(shrunk, repaint)];
  const onFonts = () => repaint();
  document.fonts.addEventListener("loadingdone", onFonts);
  syncNewFaces(slides);
  return () => {
    for (const hold of holds) hold.release();
    document.fonts.removeEventListener("loadingdone", onFonts);
  };
}

/** Fetches what the slides need and keeps it until it is released; `ready` tells when all has arrived or failed. */
export function prepareSlides(slides: readonly RenderSlide[]): PictureHold {
  const { ready, release } = pictures.hold(collectSlideImageUrls(slides));
  return { ready: Promise.all([ready, syncDocumentFonts()]).then(() => undefined), release };
}

/** A number that changes whenever a picture or a font of the slide arrives: paint again when it does. */
export function useDrawingRevision(slide: RenderSlide | undefined, isSmall = false): number {
  const [revision, advance] = useReducer((count: number) => count + 1, 0);
  useLayoutEffect(() => slide && watchSlides([slide], advance, isSmall), [slide, isSmall]);
  return revision;
}

/** The fonts of a slide's text, with a key for each family and style. */
function facesOf({ nodes }: RenderSlide): Set<string> {
  const faces = new Set<string>();
  const add = ({ fontFamily = "", bold = false, italic = false }) => faces.add(`${fontFamily}|${bold}|${italic}`);
  const addText = (text: TextLayout | undefined) => {
    for (const { runs } of text?.lines ?? []) runs.forEach(add);
  };
  const addNode = (node: RenderNode) => {
    if (node.type === "shape" || node.type === "text") addText(node.text);
    else if (node.type === "table") for (const cell of node.cells) addText(cell.text);
    else if (node.type === "chart") node.labels.forEach(add);
    else if (node.type === "group") node.children.forEach(addNode);
  };
  nodes.forEach(addNode);
  return faces;
}
