export { announceScheduleFailures } from "./failure-notices.ts";
export { SchedulePage } from "./schedule-page.tsx";
