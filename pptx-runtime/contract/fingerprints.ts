/**
 * The hashes of the contracts, by which a page and a main process of different builds refuse each other. They are
 * computed from the contracts' descriptions. If a contract changes, `contract.test.ts` fails and shows the new value.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "4c612dfaef242d19e03626e4f378d351e7ad60a4251957c00712a77a4956ccc9";
export const PHASE3_INTERNAL_CONTRACT_HASH = "9299ac0803809dc768eec5183f54c53d5c6ed336fb2bf140ca851c527b3cfd92";
