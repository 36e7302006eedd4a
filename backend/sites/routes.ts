import { imageType } from "../../machine/index.ts";
import { type Handlers, refuse } from "../base/index.ts";
import { allSites, changeSite, coverOf, deleteSite, saveCover, siteById, sitePlace } from "./sites.ts";

export const SITE_ROUTES = {
  sites: (backend) => ({ sites: allSites(backend) }),
  changeSite: (backend, { params, body }) => changeSite(backend, params.id, body),
  async deleteSite(backend, { params }) {
    await deleteSite(backend, params.id);
    return { ok: true };
  },
  sitePreview: (backend, { params, query }) => sitePlace(backend, params.id, query.revision),
  siteCover(backend, { params }) {
    const cover = coverOf(backend, params.id) ?? refuse("NOT_FOUND");
    return new Response(new Uint8Array(cover), {
      headers: { "Content-Type": "image/png", "Cache-Control": "private, max-age=31536000, immutable" },
    });
  },
  siteThumbnail(backend, { params, body: { codeVersion, snapshot } }) {
    const { coverRevision = 0, revision } = siteById(backend, params.id);
    if (snapshot === undefined || codeVersion !== revision) return { ready: coverRevision === revision };
    const picture = Buffer.from(snapshot.replace(/^data:image\/png;base64,/, ""), "base64");
    if (imageType(picture) !== "png") refuse("INVALID_REQUEST");
    saveCover(backend, params.id, revision, picture);
    return { ready: true };
  },
} satisfies Partial<Handlers>;
