/** The experts of the market, in editions that have it. */
import { z } from "zod";
import type { ExpertCategory } from "../../../shared/conversation/index.ts";
import { callBackend, createCatalogue } from "../backend-access/index.ts";
import { categoryOf } from "./categories.ts";

const text = z.string().trim().catch("");
const texts = z.array(z.string()).catch([]);
const EntrySchema = z.object({
  expertId: text,
  displayName: text,
  nickname: text,
  avatar: text,
  category: text,
  roleDescription: text,
  personality: text,
  /** The names of the expert's skills. The required connectors are named in the same way. */
  skills: texts,
  requiredConnectors: texts,
  /** The recommended model for this expert's answers, and the service that offers it. */
  defaultModel: text,
  providerProfileId: text,
  /** The recommended model for pictures, and the account that offers it. */
  imageModel: text,
  imageAccountRef: text,
  /** Whether everybody sees the expert in the market. */
  visibility: z.enum(["public", "private"]).catch("public"),
});

export interface ExpertRecord extends Omit<z.infer<typeof EntrySchema>, "category"> {
  readonly category: ExpertCategory;
}

export function normalizeExpertRecords(entries: readonly unknown[]): ExpertRecord[] {
  return entries.flatMap((raw) => {
    const entry = EntrySchema.safeParse(raw).data;
    if (!entry?.expertId) return [];
    const displayName = entry.displayName || entry.expertId.replace(/[-_]+/g, " ");
    return [{ ...entry, displayName, category: categoryOf({ breedId: entry.category }) }];
  });
}

async function loadExperts(): Promise<{ readonly experts: readonly ExpertRecord[] }> {
  return { experts: normalizeExpertRecords((await callBackend("expertMarket")).experts) };
}

export const expertCatalogue = createCatalogue(loadExperts, { experts: [] });
