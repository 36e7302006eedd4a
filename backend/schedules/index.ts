/** Scheduled tasks, and what became of each run. */
export { endRun, latestRuns, runningOnes, saveRun } from "./runs.ts";
export {
  allSchedules,
  changeSchedule,
  createSchedule,
  deleteSchedule,
  deliveryThread,
  recordOf,
  type StoredSchedule,
  saveSchedule,
  scheduleById,
} from "./tasks.ts";
