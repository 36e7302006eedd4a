import { UserError } from "../../ui-kit/index.ts";

/**
 * Thrown if a pivot table can't be created or refreshed. The reason is in English for agents, and in people's own
 * language.
 */
export class PivotRefusal extends UserError {
  override readonly name: string = "PivotRefusal";
  constructor(message: string, forPeople: () => string) {
    super(forPeople, message);
  }
}
