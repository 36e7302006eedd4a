/** What the maker's cloud keeps for the person: their account, and what agents remember of them. */
export { followGovernance } from "./memory/governance.ts";
