/** The constants that clients of the server need. */
export const XLSX_PROCESS_TOKEN_HEADER = "x-quorvel-xlsx-process-token";
export const XLSX_CAPABILITY_HEADER = "x-quorvel-xlsx-capability";
