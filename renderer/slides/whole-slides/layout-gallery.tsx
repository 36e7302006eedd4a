import type { SizeEmu } from "../../../pptx-runtime/contract/index.ts";
import { Gallery } from "../../ui-kit/index.ts";
import type { Layout } from "../editor/index.ts";
import styles from "./layout-gallery.module.css";
import type { Design } from "./layout-in-use.ts";
import { layoutName } from "./layout-names.ts";
import { t } from "./texts.ts";

const PREVIEW = { width: 120, height: 68 };
const USUAL_SIZE = { cx: 9_144_000, cy: 5_143_500 };
const SIGNS: Readonly<Record<string, string>> = { title: "T", ctrTitle: "T", body: "≡", obj: "≡" };

interface LayoutGalleryProps {
  readonly designs: readonly Design[];
  readonly size?: SizeEmu;
  readonly selected?: string | undefined;
  readonly onPick: (path: string) => void;
}

export function LayoutGallery({ designs, size, selected, onPick }: LayoutGalleryProps) {
  if (designs.length === 0) return <p className={styles.empty}>{t.ribbonNoLayouts()}</p>;
  const across = (emu: number) => Math.round((emu / (size?.cx || USUAL_SIZE.cx)) * PREVIEW.width);
  const down = (emu: number) => Math.round((emu / (size?.cy || USUAL_SIZE.cy)) * PREVIEW.height);
  const itemOf = ({ path, name, placeholders }: Layout) => ({
    id: path,
    label: layoutName(name),
    preview: (
      <span className={styles.preview} style={PREVIEW}>
        {placeholders.map(({ type, idx, x, y, cx, cy }) => (
          <span
            key={`${type}/${idx}/${x}/${y}`}
            style={{ left: across(x), top: down(y), width: Math.max(8, across(cx)), height: Math.max(6, down(cy)) }}
            data-sign={SIGNS[type]}
          />
        ))}
      </span>
    ),
  });
  const sections = designs.map(({ name, layouts }) => ({
    ...(designs.length > 1 && { title: name }),
    items: layouts.map(itemOf),
  }));
  return (
    <Gallery
      label={t.layout()}
      className={styles.list}
      sections={sections}
      columns={Math.min(3, Math.max(...designs.map(({ layouts }) => layouts.length)))}
      itemWidth={PREVIEW.width + 12}
      itemHeight={PREVIEW.height + 12}
      captions
      {...(selected && { selected })}
      onPick={onPick}
    />
  );
}
