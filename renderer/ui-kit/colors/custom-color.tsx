import { type PointerEvent, useState } from "react";
import { clamp } from "../../../shared/index.ts";
import { isComposing } from "../commands/keys.ts";
import { Button } from "../controls/button.tsx";
import { Slider } from "../controls/slider.tsx";
import { TextInput } from "../controls/text-input.tsx";
import { t as kit } from "../texts.ts";
import styles from "./color-picker.module.css";
import { type Hsv, hexOf, hsvOf, parseHex } from "./color-space.ts";
import { t } from "./palette.ts";

export function CustomColor({
  initial,
  onPick,
}: {
  readonly initial: string;
  readonly onPick: (color: string) => void;
}) {
  const [hsv, setHsv] = useState(() => hsvOf(initial));
  const [text, setText] = useState(initial);
  const color = parseHex(text);

  function mix(change: Partial<Hsv>) {
    setHsv({ ...hsv, ...change });
    setText(hexOf({ ...hsv, ...change }));
  }
  function point(event: PointerEvent<HTMLElement>) {
    if (event.buttons !== 1) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    const box = event.currentTarget.getBoundingClientRect();
    const saturation = clamp((event.clientX - box.left) / box.width, 0, 1);
    mix({ saturation, value: clamp((box.bottom - event.clientY) / box.height, 0, 1) });
  }
  function type(typed: string) {
    setText(typed);
    const parsed = parseHex(typed);
    if (parsed) setHsv(hsvOf(parsed));
  }

  return (
    <div className={styles.custom}>
      <div
        className={styles.plane}
        style={{ backgroundColor: `hsl(${hsv.hue} 100% 50%)` }}
        onPointerDown={point}
        onPointerMove={point}
      >
        <span className={styles.ring} style={{ left: `${hsv.saturation * 100}%`, top: `${(1 - hsv.value) * 100}%` }} />
      </div>
      <Slider label={t.hue()} max={360} value={hsv.hue} onChange={(hue) => mix({ hue })} className={styles.hue} />
      <div className={styles.entry}>
        <span className={styles.sample} style={{ background: hexOf(hsv) }} />
        <TextInput
          autoFocus
          label={t.hex()}
          value={text}
          aria-invalid={!color}
          spellCheck={false}
          className={styles.hex}
          onValueChange={type}
          onFocus={(event) => event.target.select()}
          onKeyDown={(event) => {
            if (event.key !== "Enter" || isComposing(event.nativeEvent)) return;
            event.preventDefault();
            if (color) onPick(color);
          }}
        />
        <Button variant="primary" disabled={!color} onClick={() => color && onPick(color)}>
          {kit.ok()}
        </Button>
      </div>
    </div>
  );
}
