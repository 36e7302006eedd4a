import {
  type Attachment,
  AttachmentSchema,
  ROUTES,
  type RouteBody,
  routeBody,
} from "../../../shared/conversation/index.ts";
import { noteSessionRefused } from "./api-fetch.ts";
import { readAnswer } from "./call-backend.ts";
import { identityHeaders } from "./identity.ts";

/** Like `callBackend`, but reports the upload's progress from 0 to 1, which `fetch` can't do. */
export async function uploadFile(
  files: RouteBody<"upload">,
  onProgress: (share: number) => void,
  signal: AbortSignal,
): Promise<Attachment> {
  const request = new XMLHttpRequest();
  request.open(ROUTES.upload.method, ROUTES.upload.path);
  for (const [name, value] of Object.entries(identityHeaders())) request.setRequestHeader(name, value);
  request.upload.onprogress = ({ loaded, total }) => onProgress(total > 0 ? loaded / total : 0);
  signal.addEventListener("abort", () => request.abort());
  const answered = new Promise<Response>((resolve, reject) => {
    request.onloadend = () => {
      const { status, responseText } = request;
      if (status === 401) noteSessionRefused();
      if (status === 0) reject(new Error("The upload got no answer"));
      else resolve(new Response(responseText || null, { status }));
    };
  });
  request.send(routeBody("upload", files).body);
  return AttachmentSchema.parse(await readAnswer(answered, signal));
}
