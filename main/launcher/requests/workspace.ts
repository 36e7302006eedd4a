/**
 * Lets the person choose the folder in which a thread works. Only the desktop sends this folder to the backend, never a
 * page.
 */
import { ApiFailureSchema, ROUTES } from "../../../shared/conversation/index.ts";
import type { DesktopData } from "../../../shared/desktop/index.ts";
import type { Launcher } from "../state.ts";
import { callLocalApi } from "./local-api.ts";

export async function chooseWorkspace({ app, mainWindow, urls }: Launcher): Promise<DesktopData<"workspace.choose">> {
  const options = { title: "选择工作文件夹", choose: "folder" } as const;
  const [picked] = await app.dialogs.showOpenDialog(options, mainWindow.getMainWindow());
  if (picked === undefined) return {};
  const { path, answer } = ROUTES.addWorkspace;
  const { ok, body } = await callLocalApi(urls?.apiUrl, { path, body: { path: picked } });
  if (!ok) return { refusal: ApiFailureSchema.parse(JSON.parse(body)).error };
  return { workspaceId: answer.parse(JSON.parse(body)).id };
}
