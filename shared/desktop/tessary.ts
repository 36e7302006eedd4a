/** The contract between the cloud-document view and the pages of the service. */

export const TESSARY_CHANNEL = "tessary:invoke";

export type TessaryAnswer =
  | { readonly ok: true; readonly data: unknown }
  | { readonly ok: false; readonly code: string; readonly message?: string };
