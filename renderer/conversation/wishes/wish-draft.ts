/** The form for a wish: its values, their validation, and its submission. */
import type { WishDraft, WishType } from "../../../shared/conversation/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";
import { createWish, editWish } from "./wish-actions.ts";
import type { WishRecord } from "./wish-record.ts";

const TITLE_MAX_LENGTH = 200;

/** A picture that the wish has already, or a new one. */
export type WishPicture = { readonly id: string; readonly file?: undefined } | { readonly file: File };

export interface WishFormState {
  readonly title: string;
  readonly type: WishType | undefined;
  readonly description: string;
  readonly pictures: readonly WishPicture[];
}

interface WishProblems {
  readonly title?: string | undefined;
  readonly type?: string | undefined;
  readonly description?: string | undefined;
}

export const BLANK_WISH: WishFormState = { title: "", type: undefined, description: "", pictures: [] };

export function wishFormOf({ title, type, description, images }: WishRecord): WishFormState {
  return { title, type, description, pictures: images.map(({ id }) => ({ id })) };
}

function problemOfTitle(title: string): string | undefined {
  if (!title.trim()) return t.needsTitle();
  return title.length > TITLE_MAX_LENGTH ? t.titleTooLong() : undefined;
}

export function problemsOf({ title, type, description }: WishFormState): WishProblems {
  return {
    title: problemOfTitle(title),
    type: type ? undefined : t.needsType(),
    description: description.trim() ? undefined : t.needsText(),
  };
}

/**
 * Submits the form, and returns whether that has worked. If not, the person has been told. If `wish` is given, that
 * wish is changed.
 */
export async function submitWishForm(form: WishFormState, wish?: WishRecord): Promise<boolean> {
  if (!form.type) return false;
  const images = form.pictures.flatMap(({ file }) => file ?? []);
  const retainImageIds = form.pictures.flatMap((picture) => ("id" in picture ? picture.id : []));
  const draft: WishDraft = {
    title: form.title.trim(),
    type: form.type,
    description: form.description.trim(),
    ...(images.length > 0 && { images }),
  };
  try {
    if (wish) {
      await editWish(wish.id, { ...draft, ...(retainImageIds.length > 0 && { retainImageIds }) });
      toast(t.saved(), { tone: "success", title: t.savedTitle(), duration: 3000 });
    } else {
      await createWish(draft);
      toast(t.published(), { tone: "success", title: t.publishedTitle(), duration: 3000 });
    }
    return true;
  } catch (error) {
    const fallbackTitle = wish ? t.saveFailed() : t.publishFailed();
    reportErrorToast(error, { fallbackTitle, fallbackMessage: t.tryLater() });
    return false;
  }
}
