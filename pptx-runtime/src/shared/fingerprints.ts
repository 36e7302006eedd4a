/**
 * Each names one version of its contract, so that a page and a main process of different builds never talk. They are
 * digests of the contracts' descriptions; `contract.test.ts` fails with the new value when a contract changes.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "3a9b4b1bc93730c013e26e3f9f9b488d9fb2e43576b5f8a3a1b80be966fd47a2";
export const PHASE3_INTERNAL_CONTRACT_HASH = "c5282fc910e355eb3211ef7a7f43127a40fc90d9615eb3d8192369a9a1fc3833";
