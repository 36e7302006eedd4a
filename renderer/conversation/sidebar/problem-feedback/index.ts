/** Sends problem reports to the maker, in editions that offer that, and collects diagnostic information. */
export { collectDiagnostics } from "./diagnostics.ts";
export { reportProblem } from "./report-problem.tsx";
