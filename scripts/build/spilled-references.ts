/**
 * References that formulas put together, such as A1:B4 and those of OFFSET, know what other formulas have just put beside
 * their cells, and what they have taken away there. The engine would go by what was there before.
 */
import { changePackage } from "./change-package.ts";

const KNOWS = "ArrayFormulaCellData(";

export const spilledReferences = changePackage({
  name: "spilled-references",
  source: /\/@univerjs\/engine-formula\/lib\/es\/index\.js$/,
  changes: [
    [
      `rangeReferenceObject.set${KNOWS}this.get${KNOWS}));`,
      `rangeReferenceObject.set${KNOWS}this.get${KNOWS}));
       rangeReferenceObject.setArrayFormulaRange(this.getArrayFormulaRange());
       rangeReferenceObject.setRuntimeArrayFormulaRange(this.getRuntimeArrayFormulaRange());`,
    ],
    [
      `object.set${KNOWS}reference.get${KNOWS}));`,
      `object.set${KNOWS}reference.get${KNOWS}));
       object.setRuntime${KNOWS}reference.getRuntime${KNOWS}));
       object.setArrayFormulaRange(reference.getArrayFormulaRange());
       object.setRuntimeArrayFormulaRange(reference.getRuntimeArrayFormulaRange());`,
    ],
  ],
  otherwise: "The engine makes references in another way now",
});
