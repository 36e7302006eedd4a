import { useState } from "react";
import { ICON_LIBRARY, type LibraryIcon } from "../../icon-library/index.ts";
import {
  currentLanguage,
  Dialog,
  defineMessages,
  Gallery,
  NoSearchResultsState,
  SegmentedControl,
  TextInput,
} from "../../ui-kit/index.ts";
import { api, currentSlide, editor, editSlide, FIT_WIDTH, reportFailure, select, setStatus } from "../editor/index.ts";
import { ThemeColorButton, useThemeColors } from "../format/index.ts";
import { IconArt, type IconLook, type IconStyle, iconPicture } from "./icon-art.tsx";
import styles from "./insert.module.css";

const t = defineMessages({
  title: ["插入图标", "Insert Icon"],
  insert: ["插入", "Insert"],
  icons: ["图标", "Icons"],
  search: ["搜索图标", "Search icons"],
  style: ["样式", "Style"],
  color: ["图标颜色", "Icon colour"],
  outline: ["线条", "Line"],
  circle: ["圆形底", "Circle"],
  tile: ["方形底", "Tile"],
  inserted: ["已插入图标“{name}”", "Icon “{name}” inserted"],
  failed: ["图标未能插入，请重试。", "The icon could not be inserted. Please try again."],
});

const STYLES = ["outline", "circle", "tile"] as const;
const SIDE_PX = 96;

const nameOf = ([, zh, en]: LibraryIcon) => (currentLanguage() === "zh" ? zh : en);

async function insertIcon(name: string, look: IconLook): Promise<void> {
  const source = await iconPicture(look);
  const slide = currentSlide(editor.getState());
  if (!slide) return;
  const [xPx, yPx] = [Math.round((slide.widthPx - SIDE_PX) / 2), Math.round((slide.heightPx - SIDE_PX) / 2)];
  const picture = { ...source, xPx, yPx, wPx: SIDE_PX, hPx: SIDE_PX, ...FIT_WIDTH, name: `Icon ${name}` };
  const answer = await editSlide((slideIndex) => api.addImageBytes({ slideIndex, ...picture }));
  if (!answer || "error" in answer) return;
  select([answer.sourceId]);
  setStatus(t.inserted({ name }));
}

export function IconDialog({ close }: { readonly close: () => void }) {
  const [query, setQuery] = useState("");
  const [style, setStyle] = useState<IconStyle>("outline");
  const [pickedColor, setPickedColor] = useState<string>();
  const [pickedId, setPickedId] = useState<string>();
  const accent = useThemeColors().find(({ slot }) => slot === "accent1")?.color;
  const color = pickedColor ?? accent ?? "#1F2329";

  const words = query.trim().toLowerCase();
  const sections = ICON_LIBRARY.map(({ title, icons }) => ({
    title,
    items: icons
      .filter(([, zh, en]) => `${zh} ${en} ${title()}`.toLowerCase().includes(words))
      .map((icon) => ({
        id: icon[2],
        icon,
        label: nameOf(icon),
        preview: <IconArt glyph={icon[0]} style={style} color={color} size={32} />,
      })),
  }));
  const found = sections.flatMap(({ items }) => items);
  const picked = found.find(({ id }) => id === pickedId);

  function submit() {
    if (!picked) return;
    close();
    insertIcon(picked.label, { glyph: picked.icon[0], style, color }).catch(() => reportFailure(t.failed()));
  }

  return (
    <Dialog
      title={t.title()}
      width={660}
      onClose={close}
      onSubmit={submit}
      submitLabel={t.insert()}
      submitDisabled={!picked}
    >
      <div className={styles.toolbar}>
        <TextInput aria-label={t.search()} placeholder={t.search()} value={query} onValueChange={setQuery} />
        <SegmentedControl
          label={t.style()}
          items={STYLES.map((value) => ({ value, label: t[value]() }))}
          value={style}
          onChange={setStyle}
        />
        <ThemeColorButton label={t.color()} value={color} onPick={(choice) => setPickedColor(choice.color)} />
      </div>
      <div className={styles.choices}>
        {found.length === 0 ? (
          <NoSearchResultsState />
        ) : (
          <Gallery
            label={t.icons()}
            sections={sections}
            selected={pickedId}
            columns={10}
            itemWidth={56}
            itemHeight={52}
            onPick={setPickedId}
            onConfirm={submit}
          />
        )}
      </div>
    </Dialog>
  );
}
