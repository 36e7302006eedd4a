/**
 * Each names one version of its contract, so that a page and a main process of different builds never talk. They are
 * digests of the contracts' descriptions; `contract.test.ts` fails with the new value when a contract changes.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "526b71e3ca01cb18717482861e864b0001222b06a8a73e3e0af2c261e7070f7d";
export const PHASE3_INTERNAL_CONTRACT_HASH = "a6d040fd280909a9c79d2607a41e64191a9b43992102f7ed90ad98c6091466d7";
