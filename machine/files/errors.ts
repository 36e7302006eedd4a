import { CodedError } from "../../shared/index.ts";

export class DocumentSourceError extends CodedError<
  | "SOURCE_UNAVAILABLE"
  | "SOURCE_TOO_LARGE"
  | "SOURCE_IDENTITY_CHANGED"
  | "SOURCE_CHANGED"
  | "SOURCE_ENCRYPTED"
  | "SOURCE_LEGACY_FORMAT"
> {}

export class DocumentOwnershipError extends CodedError<
  "DOCUMENT_OWNED_BY_OTHER_PROCESS" | "DOCUMENT_OWNERSHIP_UNAVAILABLE" | "DOCUMENT_OWNERSHIP_LEASE_INVALID"
> {}
