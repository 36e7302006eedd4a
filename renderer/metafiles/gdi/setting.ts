import type { Reader, Step } from "../reader.ts";
import type { Device, MetafileState } from "./device.ts";

/** The step of a record that sets one field of the state. */
export function setting<Field extends keyof MetafileState>(
  field: Field,
  read: (data: Reader, current: MetafileState[Field]) => MetafileState[Field],
): Step<Device> {
  return ({ state }, data) => {
    state[field] = read(data, state[field]);
  };
}
