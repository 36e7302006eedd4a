/** Reporting a problem to the maker, in editions whose cloud takes such reports. */
export { reportProblem } from "./report-problem.tsx";
