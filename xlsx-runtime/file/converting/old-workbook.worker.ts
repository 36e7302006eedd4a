import { parentPort, workerData } from "node:worker_threads";
import { convertOldWorkbook } from "./xls/convert.ts";

parentPort?.postMessage(await convertOldWorkbook(workerData));
