import { Splitter } from "../../ui-kit/index.ts";
import { useEditor, useStoredSize } from "../editor/index.ts";
import { MasterStrip } from "./master-strip.tsx";
import { SlideStrip } from "./slide-strip.tsx";
import { t } from "./texts.ts";
import { useStripWidth } from "./width.ts";

const OUTLINE_WIDTH = { key: "quorvel-slides-outline-width", initial: 320, min: 200, max: 480 };

/** The list of slides beside the stage, with the edge that changes its width. */
export function Strip() {
  const master = useEditor((state) => state.master);
  const asOutline = useEditor((state) => state.showsOutline && !state.master);
  const [stripWidth, outlineWidth] = [useStripWidth(), useStoredSize(OUTLINE_WIDTH)];
  const width = asOutline ? outlineWidth : stripWidth;
  return (
    <>
      {master ? (
        <MasterStrip width={width.value} master={master} />
      ) : (
        <SlideStrip width={width.value} asOutline={asOutline} />
      )}
      <Splitter label={t.width()} pane="left" {...width} />
    </>
  );
}
