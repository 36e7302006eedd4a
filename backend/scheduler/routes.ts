import type { Handlers } from "../base/index.ts";
import {
  allSchedules,
  changeSchedule,
  createSchedule,
  deleteSchedule,
  latestRuns,
  recordOf,
  scheduleById,
} from "../schedules/index.ts";
import { runSchedule } from "./running.ts";
import { closeWithdrawnRuns } from "./under-way.ts";

export const SCHEDULE_ROUTES = {
  schedules(backend) {
    closeWithdrawnRuns(backend);
    return { tasks: allSchedules(backend).map((schedule) => recordOf(backend, schedule)) };
  },
  createSchedule: (backend, { body }) => createSchedule(backend, body),
  changeSchedule: (backend, { params, body }) => changeSchedule(backend, params.id, body),
  deleteSchedule(backend, { params }) {
    deleteSchedule(backend, params.id);
    return { ok: true };
  },
  async runSchedule(backend, { params }) {
    await runSchedule(backend, params.id);
    return recordOf(backend, scheduleById(backend, params.id));
  },
  scheduleRuns(backend, { query }) {
    closeWithdrawnRuns(backend);
    return { runs: latestRuns(backend, query) };
  },
} satisfies Partial<Handlers>;
