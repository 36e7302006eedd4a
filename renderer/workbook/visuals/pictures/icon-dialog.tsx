import type { LucideIcon } from "lucide-react";
import { useState } from "react";
import { IconLibraryDialog, iconCanvas } from "../../../icon-library/index.ts";
import { ColorButton, defineMessages, showDialog, wordsFor } from "../../../ui-kit/index.ts";
import { setMessage, type ViewContext } from "../../view/index.ts";
import { t as shared } from "../texts.ts";
import { insertIconImage } from "./insert-picture.ts";

const t = defineMessages({ color: ["图标颜色", "Icon colour"] });

const ICON_PICTURE_SIZE = 256;

/** The size of an icon on the sheet, in pixels. */
const SIDE = 96;

function IconDialog({ context, close }: { readonly context: ViewContext; readonly close: () => void }) {
  const [color, setColor] = useState("#1F2329");
  async function insert(Glyph: LucideIcon, name: string): Promise<void> {
    try {
      const canvas = await iconCanvas(
        <Glyph size={ICON_PICTURE_SIZE} color={color} strokeWidth={1.5} />,
        ICON_PICTURE_SIZE,
      );
      insertIconImage(context, canvas.toDataURL("image/png"), SIDE, name);
    } catch (error) {
      setMessage(wordsFor(error, shared.appPictureFailed()));
    }
  }
  return (
    <IconLibraryDialog
      close={close}
      preview={(Glyph) => <Glyph size={28} color={color} strokeWidth={1.5} aria-hidden />}
      looks={<ColorButton label={t.color()} value={color} onPick={(choice) => setColor(choice.color)} />}
      insert={(glyph, name) => void insert(glyph, name)}
    />
  );
}

export function openIconDialog(context: ViewContext) {
  if (!context.lazyWorkbookRef.current) return setMessage(shared.appPictureNeedsFile());
  void showDialog((close) => <IconDialog context={context} close={close} />);
}
