/** What a client of the server needs, without the server. */
export const XLSX_PROCESS_TOKEN_HEADER = "x-quorvel-xlsx-process-token";
export const XLSX_CAPABILITY_HEADER = "x-quorvel-xlsx-capability";
