import { useState } from "react";
import { parseArea, parsePrintTitleSpans } from "../../../../shared/workbook/index.ts";
import { Checkbox, Dialog, Field, NumberField, TextInput } from "../../../ui-kit/index.ts";
import type { PageSetup } from "../../journal/index.ts";
import styles from "./page.module.css";
import { t } from "./texts.ts";

function titlesError(titles: string): string | undefined {
  if (!titles.trim()) return undefined;
  try {
    parsePrintTitleSpans(titles.trim());
    return undefined;
  } catch {
    return t.printTitlesInvalid();
  }
}

function areaError(text: string): string | undefined {
  const wrong = text.split(",").find((range) => range.trim() && !parseArea(range.trim()));
  return wrong === undefined ? undefined : t.printAreaInvalid({ range: wrong.trim() });
}

interface PageCountProps {
  readonly value: number;
  readonly onChange: (value: number) => void;
}

/** A field for a number of pages. Empty, which files write as 0, means as many as needed. */
const PageCount = ({ value, onChange }: PageCountProps) => (
  <NumberField
    value={value || null}
    min={0}
    max={1000}
    decimals={0}
    placeholder={t.automatic()}
    onChange={onChange}
    onClear={() => onChange(0)}
  />
);

interface PageSetupDialogProps {
  readonly start: PageSetup;
  /** Applies the settings. Returns an error message, or null. */
  readonly apply: (edit: PageSetup) => string | null;
  readonly onClose: () => void;
}

export function PageSetupDialog({ start, apply, onClose }: PageSetupDialogProps) {
  const [fits, setFits] = useState(start.fitToPage ?? false);
  const [scale, setScale] = useState(start.scale ?? 100);
  const [wide, setWide] = useState(start.fitToWidth ?? 1);
  const [tall, setTall] = useState(start.fitToHeight ?? 1);
  const [area, setArea] = useState(start.printArea ?? "");
  const [titles, setTitles] = useState(start.printTitles ?? "");
  const [error, setError] = useState<string | null>(null);
  function submit() {
    const scaling = fits ? { fitToPage: true, fitToWidth: wide, fitToHeight: tall } : { fitToPage: false, scale };
    const isScaled = fits || start.fitToPage || scale !== (start.scale ?? 100);
    const edit = {
      ...(isScaled && scaling),
      ...(area !== (start.printArea ?? "") && { printArea: area.trim() || null }),
      ...(titles !== (start.printTitles ?? "") && { printTitles: titles.trim() || null }),
    };
    const failure = Object.keys(edit).length > 0 ? apply(edit) : null;
    setError(failure);
    if (failure === null) onClose();
  }
  return (
    <Dialog
      title={t.pageSetup()}
      width={440}
      onClose={onClose}
      onSubmit={submit}
      submitDisabled={Boolean(titlesError(titles) || areaError(area))}
    >
      <Checkbox label={t.fitPages()} checked={fits} onChange={setFits} />
      {fits ? (
        <div className={styles.pair}>
          <Field label={t.pagesWide()}>
            <PageCount value={wide} onChange={setWide} />
          </Field>
          <Field label={t.pagesTall()}>
            <PageCount value={tall} onChange={setTall} />
          </Field>
        </div>
      ) : (
        <Field label={t.scale()}>
          <NumberField
            value={scale}
            min={10}
            max={400}
            step={5}
            decimals={0}
            unit="%"
            width={100}
            onChange={setScale}
          />
        </Field>
      )}
      <Field label={t.printArea()} error={areaError(area)}>
        <TextInput value={area} spellCheck={false} placeholder="A1:F40" onValueChange={setArea} />
      </Field>
      <Field label={t.printTitles()} hint={t.printTitlesHint()} error={titlesError(titles)}>
        <TextInput value={titles} spellCheck={false} placeholder="$1:$1" onValueChange={setTitles} />
      </Field>
      {error && <p role="alert">{error}</p>}
    </Dialog>
  );
}
