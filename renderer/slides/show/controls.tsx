import { useStore } from "zustand";
import { Icon, type IconName, keepFocus } from "../../ui-kit/index.ts";
import { useEditor } from "../editor/index.ts";
import type { Conductor } from "./conductor.ts";
import type { PointerTool } from "./live-projection.tsx";
import { screen } from "./screen.ts";
import styles from "./show.module.css";
import { t } from "./texts.ts";

interface ControlsProps {
  readonly conductor: Conductor;
  readonly tool: PointerTool;
  readonly toggleTool: (tool: PointerTool) => void;
}

export function Controls({ conductor, tool, toggleTool }: ControlsProps) {
  const position = useStore(screen, ({ shown }) => shown?.position);
  const count = useEditor(({ slides }) => slides.length);
  const button = (icon: IconName, label: string, onClick: () => void, pressed?: boolean) => (
    <button
      type="button"
      title={label}
      aria-label={label}
      aria-pressed={pressed}
      onMouseDown={keepFocus}
      onClick={onClick}
    >
      <Icon name={icon} size={20} />
    </button>
  );
  return (
    <div className={styles.controls}>
      {button("chevronLeft", t.previous(), conductor.previous)}
      <span role="status">{position && t.position({ n: position.idx + 1, count })}</span>
      {button("chevronRight", t.next(), conductor.next)}
      {button("pen", t.pen(), () => toggleTool("pen"), tool === "pen")}
      {button("laser", t.laser(), () => toggleTool("laser"), tool === "laser")}
      {button("eraser", t.erase(), conductor.erase)}
      {button("eyeOff", t.black(), conductor.toggleBlack, position?.black ?? false)}
      {button("close", t.end(), conductor.exit)}
    </div>
  );
}
