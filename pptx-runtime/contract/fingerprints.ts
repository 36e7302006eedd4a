/**
 * Each names one version of its contract, so that a page and a main process of different builds never talk. They are
 * digests of the contracts' descriptions; `contract.test.ts` fails with the new value when a contract changes.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "5b462fc4fa2df34a1183dfbd6777094f066af7075adb9d8a71f4df8db14b029e";
export const PHASE3_INTERNAL_CONTRACT_HASH = "930f7c6619ea968347d044ab588952f728a825011221046f3af9063569d7858a";
