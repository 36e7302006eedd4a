import { z } from "zod";

/**
 * A file in the backend's folder. It exists from the time when the database had to be repaired until the launcher has
 * told the person.
 */
export const STORE_NOTICE_FILE = "store-notice.json";

export const storeNoticeSchema = z.object({
  /** The path of the damaged database. */
  putAside: z.string(),
  /** The number of conversations that could be recovered. */
  threads: z.number(),
});

export type StoreNotice = z.infer<typeof storeNoticeSchema>;
