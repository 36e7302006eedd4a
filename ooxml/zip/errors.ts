import { CodedError } from "../../shared/index.ts";

export class PackageError extends CodedError<
  "PPTX_NOT_AN_ARCHIVE" | "PPTX_ARCHIVE_DAMAGED" | "PPTX_ARCHIVE_UNSAFE" | "PPTX_NOT_A_PRESENTATION"
> {}
