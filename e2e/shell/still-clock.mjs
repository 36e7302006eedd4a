/**
 * Loaded into the program before its own code. While a certain file exists, the program's clock is stopped, so that a
 * slow machine has no influence.
 */
import { existsSync } from "node:fs";

const { now } = Date;
let stoppedAt;

Date.now = () => {
  stoppedAt = existsSync(process.env.STILL_WHILE ?? "") ? (stoppedAt ?? now()) : undefined;
  return stoppedAt ?? now();
};
