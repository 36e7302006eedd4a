import { useStore } from "zustand";
import { Checkbox, defineMessages, Field, NumberField, PaneSection } from "../../../ui-kit/index.ts";
import { canTurn } from "../../arrange/index.ts";
import { editor, selectedNodes, useEditor } from "../../editor/index.ts";
import { paneState } from "../pane-state.ts";
import { changeFrames, keepsProportions, LengthField, useFrameValue } from "../size-field.tsx";
import { t as shared } from "../texts.ts";

const t = defineMessages({
  rotation: ["旋转", "Rotation"],
  lock: ["锁定纵横比", "Lock aspect ratio"],
  position: ["位置", "Position"],
  x: ["水平位置", "Horizontal"],
  y: ["垂直位置", "Vertical"],
});

export function FrameSections() {
  const nodes = useEditor(selectedNodes);
  const rotation = useFrameValue("rotationDeg");
  const chosenLock = useStore(paneState, (state) => state.keepsProportions);
  return (
    <>
      <PaneSection title={shared.size()}>
        <Field label={shared.height()}>
          <LengthField of="h" />
        </Field>
        <Field label={shared.width()}>
          <LengthField of="w" />
        </Field>
        {nodes.every(canTurn) && (
          <Field label={t.rotation()}>
            <NumberField
              value={rotation}
              decimals={1}
              unit="°"
              onChange={(rotationDeg) => changeFrames((frame) => ({ ...frame, rotationDeg }))}
            />
          </Field>
        )}
        <Checkbox
          label={t.lock()}
          checked={chosenLock ?? keepsProportions(editor.getState())}
          onChange={(checked) => paneState.setState({ keepsProportions: checked })}
        />
      </PaneSection>
      <PaneSection title={t.position()}>
        <Field label={t.x()}>
          <LengthField of="x" />
        </Field>
        <Field label={t.y()}>
          <LengthField of="y" />
        </Field>
      </PaneSection>
    </>
  );
}
