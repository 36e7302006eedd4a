/** What a tab of the file preview shows. The tab's id is derived from that, so that nothing is open twice. */
import { z } from "zod";
import { fileNameOf, normalizePath } from "../../../shared/index.ts";
import { parseInferenceReference } from "../../../shared/reports/index.ts";

const localTab = z
  .object({ type: z.literal("local"), path: z.string().trim().min(1), title: z.string().optional() })
  .transform((tab) => ({
    ...tab,
    id: `local:${normalizePath(tab.path)}`,
    title: tab.title || parseInferenceReference(tab.path)?.tabTitle || fileNameOf(tab.path),
  }));

const attachmentTab = z
  .object({
    type: z.literal("attachment"),
    messageId: z.string().min(1),
    blockIndex: z.int().min(0),
    attachmentKind: z.enum(["image", "file"]),
    title: z.string().optional(),
  })
  .transform((tab) => ({ ...tab, id: `attachment:${tab.messageId}:${tab.blockIndex}`, title: tab.title || "附件" }));

const siteTab = z
  .object({
    type: z.literal("site"),
    appId: z.uuid(),
    /** The revision of the site. Absent for the newest one. */
    revision: z.int().optional(),
    title: z.string(),
  })
  .transform((tab) => ({ ...tab, id: ["site", tab.appId, tab.revision].filter(Boolean).join(":") }));

/** A page of the cloud's document service. */
const cloudDocTab = z
  .object({ type: z.literal("cloudDoc"), url: z.url({ protocol: /^https$/ }), title: z.string().optional() })
  .transform((tab) => ({ ...tab, id: `cloudDoc:${tab.url}`, title: tab.title || "云文档" }));

const anyTab = z.union([localTab, attachmentTab, siteTab, cloudDocTab]);

export type PreviewTab = Readonly<z.output<typeof anyTab>>;

export function previewTab(shown: z.input<typeof anyTab>): PreviewTab {
  return anyTab.parse(shown);
}

/** Drops stored entries that aren't valid tabs, or have the id of an earlier one. */
function normalizePreviewTabs(stored: unknown): readonly PreviewTab[] {
  const tabs = Array.isArray(stored) ? stored.flatMap((item) => anyTab.safeParse(item).data ?? []) : [];
  return tabs.filter((tab, index) => tabs.findIndex(({ id }) => id === tab.id) === index);
}

export const previewTabsSchema = z.unknown().optional().transform(normalizePreviewTabs);
