/** The picture files that pages request by address, and the drawing for each. */
import { PRESET_AVATARS } from "../../renderer/conversation/experts/preset-avatars.ts";
import type { IconName } from "../../renderer/ui-kit/icons/icon-table.ts";
import {
  ASSISTANT,
  avatar,
  badge,
  emptyPicture,
  fileIcon,
  frame,
  glyph,
  LOGO,
  MARK,
  VERSION_BACKGROUND,
} from "./icon-drawings.ts";
import { POSTER_TEMPLATES } from "./poster-drawings.ts";
import { POSTER_STYLES } from "./poster-styles.ts";

const GLYPHS: Readonly<Record<string, IconName>> = {
  "/icons/common-delete.svg": "delete",
  "/icons/copy.svg": "copy",
  "/icons/creative-poster/auto.svg": "magic",
  "/icons/edit.svg": "edit",
  "/icons/expert-debate.svg": "comments",
  "/icons/icon-drag-file.svg": "upload",
  "/icons/menu/default-task.svg": "chat",
  "/icons/menu/models.svg": "model",
  "/icons/menu/skills.svg": "skill",
  "/icons/music-style.svg": "music",
  "/icons/mypages/more.svg": "more",
  "/icons/openFolder.svg": "open",
  "/icons/share.svg": "share",
  "/icons/timbre.svg": "voice",
  "/icons/time.svg": "clock",
  "/icons/top.svg": "pin",
  "/icons/wait.svg": "wait",
  "/icons/wish-wall/point.svg": "record",
  "/images/file-browser-tree/public-file.svg": "externalLink",
};

const [BLUE, GREEN, RED, ORANGE, PURPLE, SLATE] = ["#2F7BEA", "#1F9D55", "#E0443E", "#E8772E", "#8457E0", "#6B7686"];
const TEAL = "#0C8FA3";
const RATIOS = [
  [1, 1],
  [2, 3],
  [3, 2],
  [3, 4],
  [4, 3],
  [9, 16],
  [16, 9],
] as const;

/** The SVG text by address. If an address has another extension, the picture is converted. */
export const PICTURES: ReadonlyMap<string, string> = new Map([
  ...Object.entries(GLYPHS).map(([address, name]) => [address, glyph(name)] as const),
  ...RATIOS.map(([w, h]) => [`/icons/creative-poster/${w}_${h}.svg`, frame(w, h)] as const),
  ...Object.entries(PRESET_AVATARS).map(([address, [icon, color]]) => [address, avatar(icon, color)] as const),
  ...Object.entries(POSTER_STYLES).map(
    ([style, svg]) => [`/icons/creative-poster/${style}.${style === "auto" ? "png" : "jpg"}`, svg] as const,
  ),
  ...POSTER_TEMPLATES.map(([id, svg]) => [`/images/posters/${id}.svg`, svg] as const),
  ...Object.entries({
    "/icons/top_black.svg": glyph("pin", "#1F2329"),
    "/icons/un_top_black.svg": glyph("unpin", "#1F2329"),
    "/icons/invite/invite_sound.svg": glyph("announce", "#FFFFFF"),
    "/icons/message-attachment-error.svg": glyph("fileError", RED),
    "/icons/message-error.svg": glyph("failure", RED),
    "/icons/message-prompt.svg": glyph("info", BLUE),
    "/icons/message-success.svg": glyph("success", GREEN),
    "/icons/message-warn.svg": glyph("warning", ORANGE),

    "/icons/file.svg": fileIcon("alignLeft", SLATE),
    "/icons/file-gitignore.svg": fileIcon("none", SLATE),
    "/icons/file-html.svg": fileIcon("globe", TEAL),
    "/icons/file-ini.svg": fileIcon("options", SLATE),
    "/icons/file-json.svg": fileIcon("code", PURPLE),
    "/icons/file-md.svg": fileIcon("alignJustify", BLUE),
    "/icons/file-py.svg": fileIcon("code", BLUE),
    "/icons/file-sh.svg": fileIcon("terminal", SLATE),
    "/icons/file-zip.svg": fileIcon("archive", PURPLE),
    "/icons/files-csv.svg": fileIcon("list", GREEN),
    "/icons/files-docx.svg": fileIcon("alignLeft", BLUE),
    "/icons/files-image.svg": fileIcon("image", PURPLE),
    "/icons/files-pdf.svg": fileIcon("reading", RED),
    "/icons/files-ppt.svg": fileIcon("pieChart", ORANGE),
    "/icons/files-txt.svg": fileIcon("font", SLATE),
    "/icons/files-xlsx.svg": fileIcon("table", GREEN),

    "/images/Lumaro.svg": LOGO,
    "/images/logo-mark.svg": MARK,
    "/images/version-bg.svg": VERSION_BACKGROUND,
    "/images/no-data.svg": emptyPicture("inbox"),
    "/images/no-search-results.svg": emptyPicture("search"),
    "/images/task-list/empty-state.svg": emptyPicture("task"),
    "/images/inspiration-products/default.svg": emptyPicture("image"),
    "/images/ppt-template/template-error.png": emptyPicture("fileError"),

    // These are neutral symbols instead of other companies' logos.
    "/images/connectors/dingtalk.png": badge("trigger", BLUE),
    "/images/connectors/feishu.png": badge("send", BLUE),
    "/images/connectors/fenlo.png": badge("comments", PURPLE),
    "/images/connectors/wecom-agent.png": badge("building", BLUE),
    "/images/connectors/wecom-bot.png": badge("bot", BLUE),
    "/images/connectors/weixin.png": badge("chat", GREEN),

    "/avatars/agent-avatar-1.png": avatar("idea", "#E8913A"),
    "/avatars/agent-avatar-2.png": avatar("work", "#2B5797"),
    "/avatars/agent-avatar-3.png": avatar("code", "#4CAF50"),
    "/avatars/ombrelvarn.png": ASSISTANT,
  }),
]);
