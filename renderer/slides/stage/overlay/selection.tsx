import { useShallow } from "zustand/react/shallow";
import { framesOf, isLine } from "../../arrange/index.ts";
import { centerOf, type Frame, findNode, frameOnSlide, isShape, useEditor } from "../../editor/index.ts";
import { handleFrame } from "../rules/resizing.ts";
import styles from "../stage.module.css";
import { useDrawnSlide } from "../store.ts";
import { AdjustHandles, EndHandles, FrameHandles } from "./handles.tsx";

interface OutlineProps {
  readonly frame: Frame;
  readonly dashed?: boolean;
  readonly className?: string;
}

function Outline({ frame, dashed, className = styles.outline }: OutlineProps) {
  const { x, y, w, h, rotationDeg } = frame;
  const center = centerOf(frame);
  return (
    <path
      d={`M${x} ${y}h${w}v${h}h${-w}z`}
      transform={`rotate(${rotationDeg} ${center.x} ${center.y})`}
      className={className}
      strokeDasharray={dashed ? "4 3" : undefined}
    />
  );
}

/** Outlines the placeholders of a master, since many of them are invisible. */
export function PlaceholderFrames() {
  const slide = useDrawnSlide();
  if (!useEditor((state) => state.master !== null)) return null;
  return slide?.nodes
    .filter((node) => isShape(node) && node.placeholder && !node.decoration)
    .map(({ sourceId, box }) => <Outline key={sourceId} frame={box} className={styles.placeholder} dashed />);
}

export function Selection() {
  const slide = useDrawnSlide();
  const [selectedIds, enteredGroupId, isTyping, inMaster, isInUse] = useEditor(
    useShallow(
      ({ selectedIds, enteredGroupId, editing, editingCell, master, tool }) =>
        [
          selectedIds,
          enteredGroupId,
          Boolean(editing ?? editingCell),
          master !== null,
          tool.kind === "select",
        ] as const,
    ),
  );
  const frames = framesOf(slide, selectedIds);
  if (!slide || frames.size === 0 || !isInUse) return null;
  const nodes = selectedIds.flatMap((id) => findNode(slide, id) ?? []);
  const only = nodes.length === 1 ? nodes[0] : undefined;
  const group = enteredGroupId && frameOnSlide(slide, enteredGroupId);
  const whole = handleFrame([...frames.values()]);
  return (
    <>
      {group && <Outline frame={group} dashed />}
      {only && isLine(only) && !group && !inMaster ? (
        <EndHandles line={only} />
      ) : (
        <>
          {Array.from(frames, ([id, frame]) => (
            <Outline key={id} frame={frame} dashed={isTyping} />
          ))}
          {!only && <Outline frame={whole} dashed />}
          <FrameHandles frame={whole} nodes={nodes} />
        </>
      )}
      {only && !inMaster && <AdjustHandles slide={slide} node={only} />}
    </>
  );
}
