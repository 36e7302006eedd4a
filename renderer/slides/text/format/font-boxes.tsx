/** The ribbon's fields for typeface and font size. */
import { useMemo, useState } from "react";
import { cssFontFamily } from "../../../../pptx-runtime/paint/index.ts";
import { clamp, roundTo } from "../../../../shared/index.ts";
import { Combobox, useCommandState, usePerform } from "../../../ui-kit/index.ts";
import { type EditorState, editor, reportFailure } from "../../editor/index.ts";
import { FONT_SIZES, SIZE_RANGE } from "../model/formatting.ts";
import { changeFont } from "./apply.ts";
import { installedFamilies, usedFamilies } from "./families.ts";
import { hasText, textSummary } from "./selected-text.ts";
import { t } from "./texts.ts";

const SIZE_OPTIONS = FONT_SIZES.map(String).map((value) => ({ value, label: value }));

/** The typefaces to choose from. The document's default and used ones come first. */
async function offeredFamilies(): Promise<string[]> {
  const { defaultFont } = editor.getState();
  return [...new Set([...(defaultFont ? [defaultFont] : []), ...usedFamilies(), ...(await installedFamilies())])];
}

export function FontFamilyBox() {
  const [enabled, family] = useCommandState(
    (state: EditorState) => [hasText(state), textSummary(state).fontFamily] as const,
  );
  const perform = usePerform<EditorState>();
  const [families, setFamilies] = useState<readonly string[]>([]);
  const options = useMemo(
    () =>
      families.map((value) => ({
        value,
        label: value,
        preview: <span style={{ fontFamily: cssFontFamily(value) }}>{value}</span>,
      })),
    [families],
  );
  const load = () => void offeredFamilies().then(setFamilies, reportFailure);
  return (
    <div onPointerEnter={load} onFocusCapture={load}>
      <Combobox
        label={t.font()}
        width={132}
        disabled={!enabled}
        value={family}
        options={options}
        onChange={(fontFamily) => perform((state) => changeFont(state, { fontFamily }))}
      />
    </div>
  );
}

export function FontSizeBox() {
  const [enabled, size] = useCommandState(
    (state: EditorState) => [hasText(state), textSummary(state).fontSize] as const,
  );
  const perform = usePerform<EditorState>();
  function setSize(entered: string): void {
    const points = Number.parseFloat(entered.normalize("NFKC").replace("。", "."));
    if (points > 0)
      perform((state) => changeFont(state, { fontSize: roundTo(clamp(points, SIZE_RANGE.min, SIZE_RANGE.max), 1) }));
  }
  return (
    <Combobox
      label={t.fontSize()}
      width={58}
      disabled={!enabled}
      value={size?.toString()}
      options={SIZE_OPTIONS}
      onChange={setSize}
    />
  );
}
