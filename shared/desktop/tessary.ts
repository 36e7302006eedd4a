/** The bridge of the cloud-document view: the contract with the service's own pages. */

export const TESSARY_CHANNEL = "tessary:invoke";

export type TessaryAnswer =
  | { readonly ok: true; readonly data: unknown }
  | { readonly ok: false; readonly code: string; readonly message?: string };
