import type { ReactNode } from "react";
import { isOpenableDocument, UPLOAD_PREFIX } from "../../../shared/conversation/index.ts";
import { folderOf, toProjectRelativePath } from "../../../shared/index.ts";
import { IconButton, Menu } from "../../ui-kit/index.ts";
import { type PreviewHost, usePreviewHost } from "../host.ts";
import { readableName } from "../preview-kind.ts";
import styles from "../previews.module.css";
import { type PreviewSession, usePreviewSession } from "../session.ts";
import { t } from "../texts.ts";
import { openLocalInDefaultApp, splitToolbarItems, type ToolbarItem } from "./items.ts";

function fileItems(host: PreviewHost, { file, refresh }: PreviewSession, own: readonly ToolbarItem[]): ToolbarItem[] {
  const open = (path: string) => () => openLocalInDefaultApp(host, { ...file, path });
  const external = { id: "open-external", title: t.openExternal(), icon: "externalLink", pinned: true } as const;
  const items: ToolbarItem[] = [
    ...(isOpenableDocument(file.path) ? [{ ...external, onClick: open(file.path) }] : []),
    ...own,
    { id: "refresh", title: t.refresh(), icon: "refresh", onClick: refresh },
  ];
  if (file.path.startsWith(UPLOAD_PREFIX)) return items;
  return [...items, { id: "open-folder", title: t.openFolder(), icon: "folder", onClick: open(folderOf(file.path)) }];
}

export interface ToolbarProps {
  /** The items of this preview. Those for all files are added. */
  readonly items?: readonly ToolbarItem[];
  /** Controls other than simple buttons. */
  readonly tools?: ReactNode;
}

export function PreviewToolbar({ items = [], tools }: ToolbarProps) {
  const session = usePreviewSession();
  const { file, goBack, goForward } = session;
  const { inline, overflow } = splitToolbarItems(fileItems(usePreviewHost(), session, items));
  const place = toProjectRelativePath(file.path, file.projectPath) ?? file.name;
  return (
    <div role="toolbar" aria-label={t.toolbar()} className={styles.toolbar}>
      {goBack && <IconButton size="sm" icon="arrowLeft" label={t.back()} onClick={goBack} />}
      {goForward && <IconButton size="sm" icon="arrowRight" label={t.forward()} onClick={goForward} />}
      <span title={place} className={styles.location}>
        {readableName(place).replace(/^(input|output)\//, "")}
      </span>
      {tools}
      {inline.map(({ id, title, icon, disabled, onClick }) => (
        <IconButton key={id} size="sm" icon={icon} label={title} disabled={disabled} onClick={onClick} />
      ))}
      {overflow.length > 0 && (
        <Menu
          align="end"
          className={styles.moreMenu}
          trigger={<IconButton size="sm" icon="more" label={t.more()} />}
          items={overflow.map(({ id, title, icon, disabled, onClick }) => ({
            id,
            icon,
            label: title,
            enabled: () => !disabled,
            run: onClick,
          }))}
        />
      )}
    </div>
  );
}
