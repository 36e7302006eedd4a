/**
 * Each names one version of its contract, so that a page and a main process of different builds never talk. They are
 * digests of the contracts' descriptions; `contract.test.ts` fails with the new value when a contract changes.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "060c024579b198621e009ad9576255e9b2d6e961ad8c8ca07c7b51710ccbfa84";
export const PHASE3_INTERNAL_CONTRACT_HASH = "930f7c6619ea968347d044ab588952f728a825011221046f3af9063569d7858a";
