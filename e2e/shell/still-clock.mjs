/** Loaded into the program ahead of its own code. While a file is there its clock stands still, however slow the machine. */
import { existsSync } from "node:fs";

const { now } = Date;
let stoppedAt;

Date.now = () => {
  stoppedAt = existsSync(process.env.STILL_WHILE ?? "") ? (stoppedAt ?? now()) : undefined;
  return stoppedAt ?? now();
};
