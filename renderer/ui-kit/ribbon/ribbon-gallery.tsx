import { ToolButton } from "../commands/command-button.tsx";
import { useAppearance, useCommandState, useCurrentState, usePerform } from "../commands/command-provider.tsx";
import { Gallery } from "../controls/gallery.tsx";
import { PopupCommand } from "../overlays/menu-items.tsx";
import { Popover } from "../overlays/popover.tsx";
import { t } from "../texts.ts";
import type { ControlSize, RibbonGallery } from "./layout.ts";
import styles from "./ribbon.module.css";

/** The height for controls in a group, without the frame of the gallery. */
const INLINE_HEIGHT = 68;
const CAPTION_HEIGHT = 20;

interface Props<State> {
  readonly gallery: RibbonGallery<State>;
}

/** The items of the gallery. With a `count`, only the first ones are shown, for the ribbon itself. */
function Choices<State>({
  gallery,
  count,
  close,
}: Props<State> & { readonly count?: number; readonly close?: () => void }) {
  const { label, enabled } = useAppearance(gallery);
  const selected = useCommandState((state: State) => gallery.selected?.(state));
  const itemsIn = (state: State) =>
    gallery
      .sections(state)
      .flatMap((section) => section.items)
      .slice(0, count);
  useCommandState((state: State) => itemsIn(state).map((item) => item.id));
  const state = useCurrentState<State>();
  const perform = usePerform<State>();
  const { itemWidth, itemHeight } = gallery;
  const captions = gallery.captions && (!count || itemHeight + CAPTION_HEIGHT <= INLINE_HEIGHT);
  const rows = Math.max(1, Math.floor(INLINE_HEIGHT / (itemHeight + (captions ? CAPTION_HEIGHT : 0))));
  return (
    <Gallery
      label={label}
      sections={count ? [{ items: itemsIn(state) }] : gallery.sections(state)}
      selected={selected}
      disabled={!enabled}
      columns={count ? Math.ceil(count / rows) : gallery.columns}
      itemWidth={itemWidth}
      itemHeight={count ? Math.min(itemHeight, INLINE_HEIGHT) : itemHeight}
      captions={captions}
      className={count ? undefined : styles.allChoices}
      onPick={(id) => {
        close?.();
        perform((now) => gallery.pick(id, now));
      }}
    />
  );
}

export function GalleryControl<State>({
  gallery,
  size,
  tight,
}: Props<State> & { readonly size: ControlSize; readonly tight: boolean }) {
  const appearance = useAppearance(gallery);
  if (appearance.hidden) return null;
  const inline = tight ? undefined : gallery.inline;
  const button = inline ? (
    <ToolButton
      {...appearance}
      label={t.allOf({ label: appearance.label })}
      caption=""
      size="icon"
      arrow
      className={styles.more}
    />
  ) : (
    <ToolButton {...appearance} icon={gallery.icon} size={size} arrow />
  );
  const opener = appearance.enabled ? (
    <Popover label={appearance.label} trigger={button} align={inline ? "end" : "start"}>
      {(close) => (
        <>
          <Choices gallery={gallery} close={close} />
          {gallery.footer && (
            <div className={styles.galleryFooter}>
              {gallery.footer.map((command) => (
                <PopupCommand key={command.id} command={command} close={close} />
              ))}
            </div>
          )}
        </>
      )}
    </Popover>
  ) : (
    button
  );
  if (!inline) return opener;
  return (
    <div className={styles.inlineGallery}>
      <Choices gallery={gallery} count={inline} />
      {opener}
    </div>
  );
}
