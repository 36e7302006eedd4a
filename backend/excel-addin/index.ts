/** The desktop's requests about the add-in for Excel. */
export { EXCEL_ADDIN_ROUTES } from "./routes.ts";
