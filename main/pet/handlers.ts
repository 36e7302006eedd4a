/** Handles the conversation page's requests about the pet. */
import { type DesktopHandlers, ok } from "../../shared/desktop/index.ts";
import type { DesktopPet } from "./desktop-pet.ts";

export function petHandlers(pet: DesktopPet): DesktopHandlers<"pet"> {
  /** Creates the handler of an event, which returns nothing. */
  const feed =
    <Payload>(take: (payload: Payload) => void) =>
    (payload: Payload) => {
      take(payload);
      return ok();
    };
  return {
    "pet.getState": () => ok(pet.getDesktopPetState()),
    "pet.setEnabled": async (isEnabled) => ok(await pet.setDesktopPetEnabled(isEnabled)),
    "pet.publishProgress": feed((progress) => pet.publishDesktopPetProgress(progress)),
    "pet.publishActivity": feed((isActive) => pet.publishDesktopPetActivity(isActive)),
    "pet.publishTaskPopup": feed((items) => pet.publishDesktopPetTaskPopup(items)),
    "pet.resumeTaskPopup": feed((sentAt) => pet.resumeDesktopPetTaskPopup(sentAt)),
    "pet.publishInteraction": feed((item) => pet.publishDesktopPetInteractionPopup(item)),
    "pet.publishActionResult": feed((result) => pet.publishDesktopPetInteractionPopupActionResult(result)),
  };
}
