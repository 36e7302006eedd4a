/** `slidesAttachments`: files for the AI panel, which the main process holds under handles. */
import { z } from "zod";
import {
  PPTX_ATTACHMENT_CHANNELS as CHANNELS,
  type SlidesPageAttachments,
} from "../../../pptx-runtime/contract/index.ts";
import { ended, MIB } from "../../../shared/index.ts";
import type { Bridge } from "../link/state.ts";
import { bytesOf } from "../streams/ingress.ts";
import { checked, requireEditor } from "./checks.ts";

const attachmentHandle = z.string().regex(/^attachment:[0-9a-f-]{36}$/);
const dropHandles = z.array(z.string().regex(/^drop:[\w-]{16,240}$/)).max(32);
const textRequest = z.tuple([attachmentHandle, z.int().min(0), z.int().min(1).max(48_000)]);
const pastedImage = z.tuple([
  z.instanceof(Uint8Array).refine(({ length }) => length > 0 && length <= 5 * MIB),
  z
    .string()
    .toLowerCase()
    .regex(/^(png|jpe?g|gif|webp)$/),
]);

export function createAttachments(bridge: Bridge): SlidesPageAttachments {
  const { line } = bridge;
  const pendingDropRegistrations = new Map<string, Promise<unknown>>();

  async function ask<Answer>(channel: string, args: () => unknown[] | Promise<unknown[]>): Promise<Answer> {
    await requireEditor(bridge, "attachment");
    return line.invoke(channel, ...(await args()));
  }

  async function registered(handles: readonly string[]): Promise<readonly string[]> {
    for (const handle of checked(dropHandles, handles, "Attachment drop handles are invalid")) {
      const registration = pendingDropRegistrations.get(handle);
      if (!pendingDropRegistrations.delete(handle)) throw new Error("Attachment drop handle is unknown or expired");
      await registration;
    }
    return handles;
  }

  return {
    pickAttachments: () => ask(CHANNELS.pick, () => []),
    async getPathForFile(file) {
      const path = await line.host.pathForFile(file);
      if (path === "") return "";
      const token = `drop:${crypto.randomUUID().replaceAll("-", "")}`;
      const registration = line.invoke(CHANNELS.registerDrop, { token, path });
      // A failure is reported when the file is added.
      void ended(registration);
      pendingDropRegistrations.set(token, registration);
      return token;
    },
    addAttachmentPaths: (handles) => ask(CHANNELS.addDropped, async () => [await registered(handles)]),
    addPastedImage: (bytes, extension) =>
      ask(CHANNELS.addPastedImage, () => checked(pastedImage, [bytesOf(bytes), extension], "Pasted image is invalid")),
    readAttachment: (...request) =>
      ask(CHANNELS.readText, () => checked(textRequest, request, "Attachment read request is invalid")),
    readAttachmentImage: (handle) =>
      ask(CHANNELS.readImage, () => [checked(attachmentHandle, handle, "Attachment image handle is invalid")]),
  };
}
