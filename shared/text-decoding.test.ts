import { expect, test } from "vitest";
import { decodeText } from "./text-decoding.ts";

const utf8 = (text: string) => Buffer.from(text).toString("hex");
const utf16 = (text: string) => Buffer.from(text, "utf16le").toString("hex");

test.each([
  ["utf-8", `efbbbf${utf8("a,é")}`, "a,é"],
  ["utf-8", utf8("ǅ;\u0301"), "ǅ;\u0301"],
  // Two spaces are a dagger in UTF-16.
  ["utf-8", utf8(`${" ".repeat(100)}总计`), `${" ".repeat(100)}总计`],
  ["utf-16le", `fffe${utf16("名,1")}`, "名,1"],
  ["utf-16be", "feff540d002c0031", "名,1"],
  ["utf-16le", utf16("姓名\n金额\n"), "姓名\n金额\n"],
  // Neither text has Latin letters, whose bytes include zeros. Here, only 一 and the wide space have some.
  ["utf-16le", utf16("第一条　本合同一式两份"), "第一条　本合同一式两份"],
  ["utf-16be", "53cc65b9540462674e004efd", "双方各执一份"],
  ["gb18030", "d0d5c3fb2cb3c7cad00ad5c5c8fd2cb1b1bea9", "姓名,城市\n张三,北京"],
  // These bytes are also valid UTF-8, for a Greek letter and a Hebrew accent.
  ["gb18030", "ceb4d6aa", "未知"],
  ["big5", "c160bbf9a14138383030300abef4aa46", "總價，88000\n橋東"],
  // Characters that only Hong Kong's Big5 has.
  ["big5", "a447c6e2a447a4bba67ea1418fc0a5cdb870a141b260a4f496f5", "二〇二六年，衞生署，深水埗"],
  ["shift_jis", "90bf8b818f910a8d878c76203838303030", "請求書\n合計 88000"],
  ["euc-kr", "b0e8bee0bcad203838303030bff8", "계약서 88000원"],
  ["windows-1252", "436166e920313020800a4dfc6c6c6572", "Café 10 €\nMüller"],
  ["windows-1252", "697492732032b043", "it’s 2°C"],
  ["windows-1251", "c4eee3eee2eef0203838303030", "Договор 88000"],
  [
    "windows-1250",
    "4b776f7461206a6573742070b361746e612c207573b3756761206b7369ea676f7761",
    "Kwota jest płatna, usługa księgowa",
  ],
  ["macintosh", "4d9f6c6c65722c2067656d8aa720a420342e3220668a6c6c6967", "Müller, gemäß § 4.2 fällig"],
  ["koi8-r", "f3cfc7ccc1d3cecf20c4cfc7cfd7cfd2d5", "Согласно договору"],
  ["windows-1251", "c4cec3cec2ced0", "ДОГОВОР"],
  ["euc-jp", "a4b4b3cec7a7a4afa4c0a4b5a4a4", "ご確認ください"],
  ["iso-2022-jp", "1b2442404135613d711b28422035", "請求書 5"],
])("%s %s", (encoding, hex, text) => {
  expect(decodeText(Buffer.from(hex, "hex"))).toMatchObject({ encoding, text });
});

test("a text with a few invalid bytes is still decoded", () => {
  const text = `${"合同总价：88000元\n".repeat(20)}`;
  const damaged = Buffer.from(text);
  damaged[100] = 0xff;
  damaged[200] = 0;
  expect(decodeText(damaged)).toMatchObject({
    encoding: "utf-8",
    text: expect.stringMatching(/^(合同总价：88000元\n)+/),
  });
  expect(decodeText(Buffer.from("504b0304140000000800", "hex"))).toBeUndefined();
});

test("if another encoding is as plausible, this is reported", () => {
  const isGuess = (hex: string) => decodeText(Buffer.from(hex, "hex"))?.isGuess;
  expect([isGuess("d1"), isGuess("d0d5c3fb2cb3c7cad00ad5c5c8fd2cb1b1bea9")]).toEqual([true, false]);
});
