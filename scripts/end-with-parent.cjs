// Preloaded into a program that mustn't outlive the start that has begun it, however that ends. The check has a thread
// of its own, since an installation keeps the main one busy for many seconds.
const { isMainThread, Worker, workerData } = require("node:worker_threads");

const INTERVAL_MS = 300;

if (isMainThread) new Worker(__filename, { execArgv: [], workerData: process.ppid }).unref();
else
  setInterval(() => {
    if (hasEnded(workerData)) process.kill(process.pid, "SIGKILL");
  }, INTERVAL_MS);

/** @param {number} parent */
function hasEnded(parent) {
  // Windows doesn't give another parent to a process that has lost its own.
  if (process.ppid !== parent) return true;
  try {
    process.kill(parent, 0);
    return false;
  } catch (error) {
    return /** @type {NodeJS.ErrnoException} */ (error).code === "ESRCH";
  }
}
