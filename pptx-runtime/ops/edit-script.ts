/** Turns the changes that a script of the editor's AI panel made to the visible slide into ops. */
import { compact, EMU_PER_PT, EMU_PER_PX } from "../../shared/index.ts";
import type { OpenedPptx } from "../file/index.ts";
import type { OpRecord } from "./op.ts";

export interface EditScript {
  readonly slideIndex: number;
  /** The width at which the page showed the slide; boxes are in these pixels. */
  readonly fitWidthPx: number;
  readonly boxes: readonly ScriptBox[];
  /** The other edits. They are applied after all boxes. */
  readonly edits: readonly ScriptEdit[];
}

interface ScriptTarget {
  readonly id: string;
  /** The group that holds the element. */
  readonly groupId?: string;
}

export interface ScriptBox extends ScriptTarget {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  /** The rotation in degrees. */
  readonly rotation: number;
}

export interface ScriptStyle {
  /** The font size in points. */
  readonly fontSize?: number;
  readonly color?: string;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly underline?: boolean;
  readonly fontFamily?: string;
  readonly eaFont?: string | null;
  readonly align?: "left" | "center" | "right";
}

export type ScriptEdit = ScriptTarget &
  (
    | { readonly kind: "text"; readonly paragraphs: readonly unknown[] }
    | { readonly kind: "style"; readonly style: ScriptStyle }
    | { readonly kind: "fill"; readonly fill: string }
    | { readonly kind: "stroke"; readonly stroke: { readonly color: string; readonly widthPt: number } | null }
  );

/** Maps a script's changes to ops. Nothing is checked here: an unknown id or a bad colour is reported when the ops run. */
export function mapScriptOps(opened: OpenedPptx, { slideIndex, fitWidthPx, boxes, edits }: EditScript): OpRecord[] {
  const scale = fitWidthPx / (opened.deck.size.cx / EMU_PER_PX);
  const toEmu = (px: number) => Math.round((px / scale) * EMU_PER_PX);
  const target = (el: string) => ({ slide: slideIndex, el });

  // A child's place is mapped through its group's frame, so groups must have moved first.
  const ordered = [...boxes.filter((box) => !box.groupId), ...boxes.filter((box) => box.groupId)];
  const boxOps = ordered.map(({ id, groupId, x, y, w, h, rotation }) => {
    const box = { x: toEmu(x), y: toEmu(y), cx: toEmu(w), cy: toEmu(h) };
    return {
      op: "setTransform",
      target: target(id),
      ...(groupId ? { group: groupId, absBox: box } : { box }),
      rotDeg: rotation,
    };
  });
  const editOps = edits.flatMap((edit) =>
    untargetedOps(edit).map(({ op, ...fields }) =>
      compact({ op, target: target(edit.id), ...fields, group: edit.groupId || undefined }),
    ),
  );
  return [...boxOps, ...editOps];
}

function untargetedOps(edit: ScriptEdit): OpRecord[] {
  switch (edit.kind) {
    case "text":
      return [{ op: "setText", paragraphs: edit.paragraphs }];
    case "style":
      return styleOps(edit.style);
    case "fill":
      return [{ op: "setFill", fill: edit.fill }];
    case "stroke": {
      const { stroke } = edit;
      return [
        {
          op: "setStroke",
          stroke: stroke && { color: stroke.color, widthEmu: Math.round(stroke.widthPt * EMU_PER_PT) },
        },
      ];
    }
  }
}

function styleOps({ align, fontSize, ...rest }: ScriptStyle): OpRecord[] {
  const font = compact({ ...rest, fontSizePt: fontSize });
  return [
    ...(Object.keys(font).length > 0 ? [{ op: "setFont", font, ...(fontSize && { keepsSteps: true }) }] : []),
    ...(align ? [{ op: "setParagraphFormat", format: { align } }] : []),
  ];
}
