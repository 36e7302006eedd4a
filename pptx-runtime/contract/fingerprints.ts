/**
 * Each names one version of its contract, so that a page and a main process of different builds never talk. They are
 * digests of the contracts' descriptions; `contract.test.ts` fails with the new value when a contract changes.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "4f73303495e9f2bfafa3809c4936950db80d5f38f185b8cbfec5dd60d808739a";
export const PHASE3_INTERNAL_CONTRACT_HASH = "c5282fc910e355eb3211ef7a7f43127a40fc90d9615eb3d8192369a9a1fc3833";
