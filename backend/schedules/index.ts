/** Scheduled tasks and the results of their runs. */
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
