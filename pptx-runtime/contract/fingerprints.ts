/**
 * The hashes of the contracts, by which a page and a main process of different builds refuse each other. They are
 * computed from the contracts' descriptions. If a contract changes, `contract.test.ts` fails and shows the new value.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "62f97ca14fab3397f9abc531cf10945032fd86bf890c296f656c8398ef3ba6d2";
export const PHASE3_INTERNAL_CONTRACT_HASH = "0f1a1e2a56cf2afaf78dcdf69577bb782553adc0a1e0abbcf7b79726c3dcc2b5";
