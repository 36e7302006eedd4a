/**
 * Each names one version of its contract, so that a page and a main process of different builds never talk. They are
 * digests of the contracts' descriptions; `contract.test.ts` fails with the new value when a contract changes.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "8c954e9286648c4b22f45eedcc0e8b83fad849a1750832de57c7d45d3d0b6121";
export const PHASE3_INTERNAL_CONTRACT_HASH = "c5282fc910e355eb3211ef7a7f43127a40fc90d9615eb3d8192369a9a1fc3833";
