/**
 * Each names one version of its contract, so that a page and a main process of different builds never talk. They are
 * digests of the contracts' descriptions; `contract.test.ts` fails with the new value when a contract changes.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "e82f22cf62b133dd44d1da17b8a82390a6290ddcb8783d2a291170e0e8458475";
export const PHASE3_INTERNAL_CONTRACT_HASH = "930f7c6619ea968347d044ab588952f728a825011221046f3af9063569d7858a";
