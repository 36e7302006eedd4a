/**
 * The hashes of the contracts, by which a page and a main process of different builds refuse each other. They are
 * computed from the contracts' descriptions. If a contract changes, `contract.test.ts` fails and shows the new value.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "e79beb7890d03a1e505e4eae3401607f57e8d6852dab51b498b853aefa55b14a";
export const PHASE3_INTERNAL_CONTRACT_HASH = "0f1a1e2a56cf2afaf78dcdf69577bb782553adc0a1e0abbcf7b79726c3dcc2b5";
