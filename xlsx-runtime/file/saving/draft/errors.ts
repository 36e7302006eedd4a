import { CodedError } from "../../../../shared/index.ts";

/** A record that can't be written. It fails the whole save. */
export class WorkbookSaveError extends CodedError<"XLSX_SAVE_REFUSED" | "XLSX_CONDITIONAL_FORMAT"> {}

export function refuse(message: string): never {
  throw new WorkbookSaveError("XLSX_SAVE_REFUSED", message);
}
