import { CodedError } from "../../shared/index.ts";

export class XmlError extends CodedError<"XML_MALFORMED"> {
  constructor(message: string) {
    super("XML_MALFORMED", message);
  }
}
