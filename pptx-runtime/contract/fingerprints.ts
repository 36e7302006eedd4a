/**
 * The hashes of the contracts, by which a page and a main process of different builds refuse each other. They are
 * computed from the contracts' descriptions. If a contract changes, `contract.test.ts` fails and shows the new value.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "2e1eb7533bfe8e8be86c1e934c3ceebc4c79ce0211079d403e4e482746e3c085";
export const PHASE3_INTERNAL_CONTRACT_HASH = "9299ac0803809dc768eec5183f54c53d5c6ed336fb2bf140ca851c527b3cfd92";
