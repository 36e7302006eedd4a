/** Creates the services for the AI panel, and connects them to the host's editors. */
import { join } from "node:path";
import { buildGeneratedPagePptx } from "../../../../pptx-runtime/authoring/index.ts";
import { ended } from "../../../../shared/index.ts";
import { homeFolder, logUnsupported, resolveProjectRoot } from "../../../base/index.ts";
import {
  PinnedAiNetworkEgress,
  PptxAiHost,
  PptxAttachmentBroker,
  PptxConversationStore,
  PptxGeneratedPageBroker,
  RestrictedBrwRunner,
} from "../../ai/index.ts";
import { downloadRemoteImage } from "../media/remote-image.ts";
import { sendPublicApiEvent, sendRuntimeBootstrap } from "../messages/outgoing.ts";
import type { SlidesHost, SlidesHostOptions } from "../state/host.ts";
import { readSetting, serviceOrigin } from "../state/settings.ts";

/** Creates the services. `getHost` is a function, since the host is created later, with these services. */
export function createAiServices(getHost: () => SlidesHost, options: SlidesHostOptions): SlidesHost["ai"] {
  const { app, installation } = options;
  const { userData } = app.paths;
  const root = resolveProjectRoot(installation.buildFolder);
  const generatedPages = new PptxGeneratedPageBroker(join(userData, "pptx-generated-pages"));

  const service = new PptxAiHost({
    userDataPath: userData,
    networkEgress: new PinnedAiNetworkEgress(),
    serviceOrigin: serviceOrigin(options),
    modelLender: options.modelLender,
    brw: new RestrictedBrwRunner({
      root,
      integrity: readSetting(options, "QUORVEL_BRW_INTEGRITY"),
      allowedSpoolRoot: join(userData, "pptx-ai-spool"),
      home: homeFolder(),
      env: process.env,
    }),
    async encryption() {
      const cipher = await app.system.stringCipher();
      if (!cipher.ok) logUnsupported(cipher);
      return cipher.ok ? cipher : undefined;
    },
    emit(viewId, accessToken, name, chunk) {
      const host = getHost();
      const editor = host.editors.get(viewId);
      const isStillBound = host.registry.getForHost(viewId)?.accessToken === accessToken;
      if (editor && isStillBound) sendPublicApiEvent(host, editor, name, chunk);
    },
    issueGeneratedPage: (...page) => generatedPages.issue(...page),
    buildLocalPage: (specJson) =>
      buildGeneratedPagePptx(specJson, { fetchImage: (url) => downloadRemoteImage(getHost(), url) }),
    onSettingsRevisionChanged(revision) {
      const host = getHost();
      host.aiSettingsRevision = revision;
      for (const editor of host.editors.values()) sendRuntimeBootstrap(host, editor);
    },
  });

  return {
    service,
    generatedPages,
    attachments: new PptxAttachmentBroker(join(userData, "pptx-attachments")),
    conversations: new PptxConversationStore(userData),
  };
}

/** Releases everything that the AI services keep for a view that has gone, or that shows another document now. */
export function releaseAiView({ ai }: SlidesHost, viewId: number): void {
  ai.service.disposeView(viewId);
  void ended(ai.attachments.revokeView(viewId));
  void ended(ai.generatedPages.revokeView(viewId));
}
