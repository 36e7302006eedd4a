/** Describes pictures, charts and shapes. Their texts are read, and everything else is named. */
import { isExternal, resolveTarget } from "../package/index.ts";
import type { XmlElement } from "../xml/index.ts";
import { chartText, wordsOf } from "./chart-text.ts";
import { contentOf } from "./containers.ts";
import type { WordFile } from "./word-file.ts";

export interface Drawn {
  /** Names such as `[picture: 公司标志]`. */
  readonly names: string[];
  /** The contents of the text boxes. */
  readonly boxes: XmlElement[];
  /** Whether the drawing floats on the page, and only its anchor is in the text. */
  readonly isFloating: boolean;
}

const MAX_DESCRIPTION_LENGTH = 300;

/** Reads a `w:drawing`, `w:pict` or `w:object` in the part at `path`. */
export function readDrawing(file: WordFile, path: string, element: XmlElement): Drawn {
  const drawn: Drawn = { names: [], boxes: [], isFloating: element.children.some(isFloating) };
  const related = (id: string | undefined) => {
    const target = file.parts.readRels(path).get(id ?? "");
    return target && !isExternal(target) ? file.xml(resolveTarget(path, target.target)) : undefined;
  };
  const name = (kind: string, description = "") => {
    const words = description.replace(/\s+/g, " ").trim().slice(0, MAX_DESCRIPTION_LENGTH);
    drawn.names.push(words ? `[${kind}: ${words}]` : `[${kind}]`);
  };
  read(element, "");
  return drawn;

  function read(parent: XmlElement, described: string): void {
    let description = described;
    for (const child of contentOf(parent)) {
      const described = child.attr("descr") || child.attr("title");
      switch (child.name) {
        case "wp:docPr":
          if (child.flag("hidden")) return;
          description = described || description;
          break;
        case "w:txbxContent":
          drawn.boxes.push(child);
          break;
        case "pic:pic":
          name("picture", description || child.at("pic:nvPicPr", "pic:cNvPr")?.attr("descr"));
          break;
        case "c:chart":
          drawn.names.push(`[${chartText(related(child.attr("r:id")))}]`);
          break;
        case "cx:chart":
          name("chart", wordsOf(related(child.attr("r:id")), "a:t").join(" ") || description);
          break;
        case "dgm:relIds":
          name("diagram", diagramWords(related(child.attr("r:dm"))).join("; ") || description);
          break;
        case "a:txBody":
          name("text box", wordsOf(child, "a:t").join(" "));
          break;
        case "w14:contentPart":
        case "wp:contentPart":
          name("handwriting", description);
          break;
        case "v:shapetype":
          break;
        case "v:imagedata":
          // The picture of an embedded object is skipped, since the object is named below.
          if (element.name !== "w:object") name("picture", child.attr("o:title") || description);
          break;
        case "v:textpath":
          name(/watermark/i.test(parent.attr("id") ?? "") ? "watermark" : "text box", child.attr("string"));
          break;
        case "o:signatureline":
          name(
            "signature line",
            ["o:suggestedsigner", "o:suggestedsigner2"]
              .map((one) => child.attr(one))
              .filter(Boolean)
              .join(", "),
          );
          break;
        case "w:control":
          name("form control", child.attr("w:name"));
          break;
        case "o:OLEObject":
          nameObject(child.attr("ProgID") ?? "");
          break;
        default:
          if (!/visibility:\s*hidden/.test(child.attr("style") ?? "")) read(child, child.attr("alt") || description);
      }
    }
  }

  function nameObject(program: string): void {
    if (/^equation/i.test(program)) name("equation that is kept as a picture");
    else name("embedded object", program);
  }
}

function isFloating(child: XmlElement): boolean {
  return child.name === "wp:anchor" || /position:\s*absolute/.test(child.attr("style") ?? "");
}

/** The texts of a diagram's data points. Points for its layout and its lines are left out. */
function diagramWords(root: XmlElement | undefined): string[] {
  const points = root?.at("dgm:dataModel", "dgm:ptLst")?.all("dgm:pt") ?? [];
  return points
    .filter((point) => ["node", "asst", undefined].includes(point.attr("type")))
    .map((point) => wordsOf(point.child("dgm:t"), "a:t").join(""))
    .filter(Boolean);
}
