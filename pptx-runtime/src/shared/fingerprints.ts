/**
 * Each names one version of its contract, so that a page and a main process of different builds never talk. They are
 * digests of the contracts' descriptions; `contract.test.ts` fails with the new value when a contract changes.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "8313e46da3da154f159b87d96456ab01cd4bf9953683d2feb4ec165f5c085327";
export const PHASE3_INTERNAL_CONTRACT_HASH = "c5282fc910e355eb3211ef7a7f43127a40fc90d9615eb3d8192369a9a1fc3833";
