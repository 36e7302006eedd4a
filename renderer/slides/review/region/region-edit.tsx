/** Refines a region: people choose it and write what should change, and the conversation's agents do that. */
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { create } from "zustand";
import type { RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { Button, defineMessages, TextArea } from "../../../ui-kit/index.ts";
import { framesOf } from "../../arrange/index.ts";
import {
  boundsOfFrames,
  canEditSlide,
  type EditorCommand,
  type Point,
  reportFailure,
  runtime,
  useEditor,
} from "../../editor/index.ts";
import { lacksConversation, sendToConversation } from "../conversation.ts";
import { placeRegionCard, type Region } from "./card-placement.ts";
import styles from "./region.module.css";
import { RegionFrame, RegionSelectHint } from "./region-marks.tsx";

const t = defineMessages({
  refine: ["选区优化", "Refine a Region"],
  note: [
    "选中幻灯片上的元素，写下想怎样修改，由会话中的专家完成。",
    "Select elements of the slide and write what should change. The conversation's experts do it.",
  ],
  count: ["已选 {count} 个对象", "{count} selected"],
  example: ["想怎样修改？例如：精简为三条要点", "What should change? For example: cut it to three points"],
  send: ["发送", "Send"],
  cancel: ["取消", "Cancel"],
});

const MAX_INSTRUCTION_LENGTH = 2000;

/** The distance between the region and its frame, which stands around the selection's own outline and handles. */
const HALO = 7;

const useRefining = create(() => false);
const stop = () => useRefining.setState(false, true);

export const refineRegion: EditorCommand = {
  id: "review.refineRegion",
  label: t.refine,
  description: t.note,
  icon: "magic",
  hidden: lacksConversation,
  enabled: canEditSlide,
  run: () => useRefining.setState(true, true),
};

interface RegionEditProps {
  readonly slide: RenderSlide;
  /** The window onto the slide. This layer covers it. */
  readonly view: Point & { readonly width: number; readonly height: number; readonly zoom: number };
}

export function RegionEdit({ slide, view }: RegionEditProps) {
  const isRefining = useRefining();
  const canEdit = useEditor(canEditSlide);
  const selectedIds = useEditor((state) => state.selectedIds);
  useEffect(() => {
    if (!isRefining) return undefined;
    const onKeyDown = ({ key, isComposing }: globalThis.KeyboardEvent) => key === "Escape" && !isComposing && stop();
    document.addEventListener("keydown", onKeyDown);
    return () => document.removeEventListener("keydown", onKeyDown);
  }, [isRefining]);
  if (!isRefining || !canEdit) return null;

  const frames = [...framesOf(slide, selectedIds).values()];
  const { x, y, w, h } = boundsOfFrames(frames);
  const { zoom } = view;
  const region = {
    left: view.x + x * zoom - HALO,
    top: view.y + y * zoom - HALO,
    width: w * zoom + 2 * HALO,
    height: h * zoom + 2 * HALO,
  };
  const isChosen = frames.length > 0;
  return (
    <div className={styles.layer}>
      <RegionSelectHint hintKey={isChosen ? selectedIds.join() : "idle"} />
      {isChosen && <RegionFrame {...region} variant="dashed" />}
      {isChosen && <RegionCard region={region} view={view} selectedIds={selectedIds} />}
    </div>
  );
}

interface RegionCardProps extends Pick<RegionEditProps, "view"> {
  readonly region: Region;
  readonly selectedIds: readonly string[];
}

/** The card for the instruction. It stays open after a failure, so that nothing has to be typed again. */
function RegionCard({ region, view, selectedIds }: RegionCardProps) {
  const [instruction, setInstruction] = useState("");
  const [isSending, setSending] = useState(false);
  const card = useRef<HTMLFormElement>(null);
  // The field is focused later, since the press that chose the region still gives the focus to the stage after this has
  // been drawn.
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each choice
  useEffect(() => {
    const timer = setTimeout(() => card.current?.querySelector("textarea")?.focus({ preventScroll: true }));
    return () => clearTimeout(timer);
  }, [selectedIds]);

  const text = instruction.trim();
  async function send() {
    if (!text || isSending) return;
    setSending(true);
    if (await sendToConversation(text, () => runtime.requestSelectionEdit(text)).catch(reportFailure)) stop();
    else setSending(false);
  }
  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    void send();
  }
  const { left, top, width } = placeRegionCard(region, view.width, view.height);
  return (
    <form
      ref={card}
      role="dialog"
      aria-label={t.refine()}
      className={styles.card}
      style={{ left, top, width }}
      data-ui-chrome=""
      onSubmit={(event) => {
        event.preventDefault();
        void send();
      }}
    >
      <TextArea
        rows={2}
        aria-label={t.refine()}
        maxLength={MAX_INSTRUCTION_LENGTH}
        placeholder={t.example()}
        value={instruction}
        onValueChange={setInstruction}
        onKeyDown={onKeyDown}
      />
      <div className={styles.foot}>
        <span>{t.count({ count: selectedIds.length })}</span>
        <Button variant="ghost" onClick={stop}>
          {t.cancel()}
        </Button>
        <Button type="submit" variant="primary" disabled={!text} loading={isSending}>
          {t.send()}
        </Button>
      </div>
    </form>
  );
}
