import { z } from "zod";

/** Lies in the backend's folder, from when it had to mend its database until the launcher has told the person. */
export const STORE_NOTICE_FILE = "store-notice.json";

export const storeNoticeSchema = z.object({
  /** Where the damaged database lies. */
  putAside: z.string(),
  /** How many conversations could be read. */
  threads: z.number(),
});

export type StoreNotice = z.infer<typeof storeNoticeSchema>;
