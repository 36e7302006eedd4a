/**
 * The hashes of the contracts, by which a page and a main process of different builds refuse each other. They are
 * computed from the contracts' descriptions. If a contract changes, `contract.test.ts` fails and shows the new value.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "278071d31f27e90911ade82c3e8a983484d9411323e73885864cfd86fbe9d8e0";
export const PHASE3_INTERNAL_CONTRACT_HASH = "9299ac0803809dc768eec5183f54c53d5c6ed336fb2bf140ca851c527b3cfd92";
