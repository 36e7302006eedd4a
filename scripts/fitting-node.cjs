// Ends the process if this version of Node doesn't fit. Any version must be able to read this file, so it is written in
// old JavaScript.
const RANGES = require("../package.json").engines.node.split(" || ");

/** @param {string} range such as "^22.17.0" or ">=26.1.0" */
const firstOf = (range) => range.replace(/^\D+/, "");

/** @param {string} version */
const rank = (version) => version.split(".").reduce((sum, part) => sum * 1000 + parseInt(part, 10), 0);

/** @param {string} version @param {string} range */
const isWithin = (version, range) =>
  rank(version) >= rank(firstOf(range)) && (range[0] === ">" || parseInt(version, 10) === parseInt(firstOf(range), 10));

/** @param {string} range */
const describe = (range) => {
  const first = firstOf(range);
  return `${first} 及以上${range[0] === ">" ? "" : `的 ${parseInt(first, 10)}.x`}`;
};

/** What to tell the person, or nothing. @param {string} version */
exports.misfit = (version) => {
  if (RANGES.some((range) => isWithin(version, range))) return undefined;
  return `Lumaro 不能用 Node.js ${version} 启动。适用的版本：${RANGES.map(describe).join("、")}。
请从 https://nodejs.org 安装其中一个，然后重新启动。`;
};

/** The processors for which the tools of the build exist. */
const PROCESSORS = ["x64", "arm64"];

/** The same for the kind of processor for which Node was made. @param {string} arch */
exports.processorMisfit = (arch) => {
  if (PROCESSORS.indexOf(arch) >= 0) return undefined;
  return `Lumaro 需要 64 位（x64 或 ARM64）的 Node.js，这里的是 ${arch} 版。
请从 https://nodejs.org 安装 64 位版，然后重新启动。Lumaro 不能在 32 位的系统上运行。`;
};

const complaint = exports.misfit(process.versions.node) || exports.processorMisfit(process.arch);
if (complaint) {
  console.error(complaint);
  process.exit(1);
}
