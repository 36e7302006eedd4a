import type { LucideIcon } from "lucide-react";
import { useState } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { errorMessage } from "../../../../shared/index.ts";
import { ICON_LIBRARY, type LibraryIcon } from "../../../icon-library/index.ts";
import {
  ColorButton,
  currentLanguage,
  Dialog,
  defineMessages,
  Gallery,
  NoSearchResultsState,
  showDialog,
  TextInput,
} from "../../../ui-kit/index.ts";
import { setMessage, type ViewContext } from "../../view/index.ts";
import styles from "../editing/editing.module.css";
import { t as shared } from "../messages.ts";
import { insertIconImage } from "./insert-picture.ts";

const t = defineMessages({
  title: ["插入图标", "Insert icon"],
  insert: ["插入", "Insert"],
  icons: ["图标", "Icons"],
  search: ["搜索图标", "Search icons"],
  color: ["图标颜色", "Icon colour"],
});

const ICON_PICTURE_SIZE = 256;

function markupOf(Icon: LucideIcon, color: string): string {
  const holder = document.createElement("div");
  const root = createRoot(holder);
  flushSync(() => root.render(<Icon size={ICON_PICTURE_SIZE} color={color} strokeWidth={1.5} />));
  const markup = new XMLSerializer().serializeToString(holder.firstChild ?? holder);
  root.unmount();
  return markup;
}

/** The icon as a PNG. */
async function rasterizeIcon(icon: LucideIcon, color: string): Promise<string> {
  const image = new Image();
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markupOf(icon, color))}`;
  await image.decode().catch(() => {
    throw new Error("icon rasterization failed");
  });
  const canvas = Object.assign(document.createElement("canvas"), {
    width: ICON_PICTURE_SIZE,
    height: ICON_PICTURE_SIZE,
  });
  const context = canvas.getContext("2d");
  if (!context) throw new Error("canvas 2d context unavailable");
  context.drawImage(image, 0, 0, ICON_PICTURE_SIZE, ICON_PICTURE_SIZE);
  return canvas.toDataURL("image/png");
}

/** On the sheet. */
const SIDE = 96;

const nameOf = ([, zh, en]: LibraryIcon) => (currentLanguage() === "zh" ? zh : en);

interface Props {
  readonly context: ViewContext;
  readonly onClose: () => void;
}

function IconDialog({ context, onClose }: Props) {
  const [query, setQuery] = useState("");
  const [color, setColor] = useState("#1F2329");
  const [pickedId, setPickedId] = useState<string>();
  const words = query.trim().toLowerCase();
  const sections = ICON_LIBRARY.map(({ title, icons }) => ({
    title,
    items: icons
      .filter(([, zh, en]) => `${zh} ${en} ${title()}`.toLowerCase().includes(words))
      .map((icon) => {
        const [Glyph, , id] = icon;
        return {
          id,
          icon,
          label: nameOf(icon),
          preview: <Glyph size={28} color={color} strokeWidth={1.5} aria-hidden />,
        };
      }),
  }));
  const found = sections.flatMap(({ items }) => items);
  const picked = found.find(({ id }) => id === pickedId);

  async function submit(): Promise<void> {
    if (!picked) return;
    onClose();
    try {
      const [glyph] = picked.icon;
      insertIconImage(context, await rasterizeIcon(glyph, color), SIDE, picked.label);
    } catch (error) {
      setMessage(errorMessage(error) || shared.appPictureFailed());
    }
  }

  return (
    <Dialog
      title={t.title()}
      width={660}
      onClose={onClose}
      onSubmit={() => void submit()}
      submitLabel={t.insert()}
      submitDisabled={!picked}
    >
      <div className={styles.toolbar}>
        <TextInput aria-label={t.search()} placeholder={t.search()} value={query} onValueChange={setQuery} />
        <ColorButton label={t.color()} value={color} onPick={(choice) => setColor(choice.color)} />
      </div>
      <div className={styles.choices}>
        {found.length === 0 ? (
          <NoSearchResultsState />
        ) : (
          <Gallery
            label={t.icons()}
            sections={sections}
            {...(pickedId !== undefined && { selected: pickedId })}
            columns={10}
            itemWidth={56}
            itemHeight={52}
            onPick={setPickedId}
            onConfirm={() => void submit()}
          />
        )}
      </div>
    </Dialog>
  );
}

export function openIconDialog(context: ViewContext) {
  if (!context.lazyWorkbookRef.current) return setMessage(shared.appPictureNeedsFile());
  void showDialog((close) => <IconDialog context={context} onClose={() => close()} />);
}
