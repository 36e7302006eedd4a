/**
 * The hashes of the contracts, by which a page and a main process of different builds refuse each other. They are
 * computed from the contracts' descriptions. If a contract changes, `contract.test.ts` fails and shows the new value.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "d273c10df1681376c73604e29ffe33b52162983cfc54e67ec9f3113f57ea385f";
export const PHASE3_INTERNAL_CONTRACT_HASH = "9299ac0803809dc768eec5183f54c53d5c6ed336fb2bf140ca851c527b3cfd92";
