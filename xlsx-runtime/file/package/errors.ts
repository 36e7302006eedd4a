import { CodedError } from "../../../shared/index.ts";

export class WorkbookError extends CodedError<
  "XLSX_NOT_A_WORKBOOK" | "XLSX_DAMAGED" | "XLSX_ENCRYPTED" | "XLSX_UNSAFE" | "XLSX_NOT_FOUND"
> {}
