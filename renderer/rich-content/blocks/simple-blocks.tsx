// biome-ignore-all lint/suspicious/noArrayIndexKey: a block's items never move, and their ids may repeat
/** Blocks without interaction. */
import { fileNameOf } from "../../../shared/index.ts";
import { Icon, MaskIcon } from "../../ui-kit/index.ts";
import box from "../box.module.css";
import { Picture } from "../images/picture.tsx";
import { Link } from "../inline/links.tsx";
import { Markdown } from "../markdown/markdown.tsx";
import { ScriptFrame } from "../script-frame.tsx";
import { fileIconForName } from "../text/file-icon.ts";
import { redactSensitiveText } from "../text/redact.ts";
import styles from "./blocks.module.css";
import { Player } from "./player.tsx";
import type { BlockOf } from "./records.ts";

const TONE_ICONS = { info: "info", success: "success", warning: "warning", danger: "error" } as const;
const WIDGET_HEIGHT = 300;

function Title({ text }: { readonly text?: string }) {
  return text && <div className={box.title}>{text}</div>;
}

export function CardBlock({ block: { title, tone, bodyMarkdown, fields } }: { block: BlockOf<"card"> }) {
  return (
    <div className={box.padded}>
      {title && (
        <div className={styles.cardTitle} data-tone={tone}>
          {tone && <Icon name={TONE_ICONS[tone]} />}
          <Title text={title} />
        </div>
      )}
      {bodyMarkdown && <Markdown text={redactSensitiveText(bodyMarkdown)} />}
      {fields.length > 0 && (
        <dl className={styles.fields}>
          {fields.map(({ label, value }, index) => (
            <div key={index}>
              <dt className={box.remark}>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
    </div>
  );
}

export function ChecklistBlock({ block: { title, items } }: { block: BlockOf<"checklist"> }) {
  return (
    <div className={box.padded}>
      <Title text={title} />
      <ul className={styles.checklist}>
        {items.map(({ text, checked }, index) => (
          <li key={index} data-checked={checked || undefined}>
            <span>{checked ? "☑" : "☐"}</span>
            <span>{text}</span>
          </li>
        ))}
      </ul>
    </div>
  );
}

export function MediaGalleryBlock({ block: { title, items } }: { block: BlockOf<"media_gallery"> }) {
  return (
    <div className={box.padded}>
      <Title text={title} />
      <div className={styles.gallery}>
        {items.map(({ url, alt, caption }, index) => (
          <figure key={index}>
            <Picture url={url} alt={alt} title={caption} cover />
            {caption && <figcaption className={box.remark}>{caption}</figcaption>}
          </figure>
        ))}
      </div>
    </div>
  );
}

export function AudioBlock({ block: { title, url, text } }: { block: BlockOf<"audio"> }) {
  return (
    <div className={box.padded}>
      <Title text={title} />
      <Player kind="audio" url={url} label={title} />
      {text && <div className={box.remark}>{text}</div>}
    </div>
  );
}

export function FileBlock({ block: { url, fileName, title } }: { block: BlockOf<"file"> }) {
  const name = fileName || fileNameOf(url);
  return (
    <div className={`${box.box} ${styles.file}`}>
      <MaskIcon src={fileIconForName(name)} size={32} preserveOriginalColor />
      <div className={styles.name}>
        <Link href={url}>{name}</Link>
        {title && <div className={box.remark}>{title}</div>}
      </div>
    </div>
  );
}

/** The scripts of a widget run without an origin, and can't reach any server. */
function buildWidgetDocument(html: string): string {
  const policy = "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data: blob:";
  const style =
    'body{margin:12px 16px;color:#1f2329;font:14px/22px "Segoe UI","PingFang SC","Microsoft YaHei",sans-serif}';
  return `<!doctype html><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${policy}"><style>${style}</style>${html}`;
}

export function HtmlWidgetBlock({ block: { title, html, height = WIDGET_HEIGHT } }: { block: BlockOf<"html_widget"> }) {
  return (
    <div className={box.box}>
      {title && <div className={box.bar}>{title}</div>}
      <ScriptFrame
        className={box.frame}
        style={{ height, background: "var(--ui-paper)" }}
        html={buildWidgetDocument(html)}
        title={title || "Interactive Widget"}
      />
    </div>
  );
}
