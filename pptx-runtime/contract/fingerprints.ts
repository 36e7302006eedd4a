/**
 * The hashes of the contracts, by which a page and a main process of different builds refuse each other. They are
 * computed from the contracts' descriptions. If a contract changes, `contract.test.ts` fails and shows the new value.
 */
export const PHASE3_PUBLIC_CONTRACT_HASH = "d273c10df1681376c73604e29ffe33b52162983cfc54e67ec9f3113f57ea385f";
export const PHASE3_INTERNAL_CONTRACT_HASH = "0f1a1e2a56cf2afaf78dcdf69577bb782553adc0a1e0abbcf7b79726c3dcc2b5";
