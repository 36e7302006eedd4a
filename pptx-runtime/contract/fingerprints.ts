/**
 * The hashes of the contracts, by which a page and a main process of different builds refuse each other. They are
 * computed from the contracts' descriptions. If a contract changes, `contract.test.ts` fails and shows the new value.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "b195f24154c237758c087f7005cb3de3c03b7e4bf44b54415fa7fbe35e39dc88";
export const PHASE3_INTERNAL_CONTRACT_HASH = "9299ac0803809dc768eec5183f54c53d5c6ed336fb2bf140ca851c527b3cfd92";
