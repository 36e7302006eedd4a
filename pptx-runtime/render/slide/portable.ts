/** What pages may load of this folder. */
export { updatingDates } from "./updating-dates.ts";
