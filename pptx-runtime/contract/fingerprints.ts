/**
 * Each names one version of its contract, so that a page and a main process of different builds never talk. They are
 * digests of the contracts' descriptions; `contract.test.ts` fails with the new value when a contract changes.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "969ab2d72f8ab2b18744155bc78ba2d8a081b742d9d736b8a796d30072d76407";
export const PHASE3_INTERNAL_CONTRACT_HASH = "c61062b6ae92d68a1eefe8e2956b1357c10e7d4e883f189f4ca031bb32050f2c";
