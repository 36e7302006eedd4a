/**
 * The fingerprints of the contracts, by which a page and a main process of different builds refuse to talk. They are
 * digests of the contracts' descriptions; `contract.test.ts` fails with the new value when a contract changes.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "86fb9974811544abd3af25a01436efd0e25a2706517e36fafc477cb5f151c1ce";
export const PHASE3_INTERNAL_CONTRACT_HASH = "cf196cade172908955732e388f7da81b8e3450be1dc165d8eeb12067d399313c";
