/** Shows a template's result: the pages of a presentation, a picture, or a file as in a thread's panel. */
import { type SyntheticEvent, useMemo } from "react";
import type { InspirationProduct } from "../../../shared/conversation/index.ts";
import { FilePreview, type PreviewHost, PreviewHostProvider } from "../../previews/index.ts";
import { EmptyState } from "../../ui-kit/index.ts";
import { apiFetch, callBackend } from "../backend-access/index.ts";
import { openOutside } from "../browser/index.ts";
import { saveToDownloads, writeClipboardText } from "../desktop/index.ts";
import styles from "./case-dialog.module.css";
import { fileAddress } from "./file-address.ts";
import { t } from "./texts.ts";

const MISSING_PICTURE = "/images/inspiration-products/default.svg";

function showMissing({ currentTarget: picture }: SyntheticEvent<HTMLImageElement>): void {
  if (!picture.src.endsWith(MISSING_PICTURE)) picture.src = MISSING_PICTURE;
}

export function FeaturedCasePreview({ product }: { readonly product: InspirationProduct | undefined }) {
  if (!product) return <EmptyState icon="image" title={t.noExample()} />;
  if (product.type === "ppt") return <FeaturedCaseSlideList product={product} />;
  if (product.type === "image") {
    const address = fileAddress(product.path);
    return <img src={address} alt={product.name} draggable={false} className={styles.picture} onError={showMissing} />;
  }
  return <FeaturedCaseDocumentPreview product={product} />;
}

interface OfProduct {
  readonly product: InspirationProduct;
}

function FeaturedCaseSlideList({
  product: { name, path, pages = [{ slideId: "slide-1", pageNumber: 1, path }] },
}: OfProduct) {
  return pages
    .toSorted((a, b) => a.pageNumber - b.pageNumber)
    .map(({ slideId, pageNumber, title = name, path: page }, at) => (
      <img
        key={slideId}
        src={fileAddress(page)}
        alt={`${title} ${pageNumber}`}
        width={1280}
        height={720}
        loading={at === 0 ? "eager" : "lazy"}
        draggable={false}
        className={styles.slide}
        onError={showMissing}
      />
    ));
}

function FeaturedCaseDocumentPreview({ product: { name, path } }: OfProduct) {
  const host = useMemo(
    (): PreviewHost => ({
      call: callBackend,
      fetch: apiFetch,
      copyText: writeClipboardText,
      saveFile: saveToDownloads,
      openLink: openOutside,
      // Example files don't link to others, and belong to no thread.
      openFile() {},
      sendMessage: async () => false,
    }),
    [],
  );
  return (
    <PreviewHostProvider value={host}>
      <FilePreview file={{ path, name }} isBare />
    </PreviewHostProvider>
  );
}
