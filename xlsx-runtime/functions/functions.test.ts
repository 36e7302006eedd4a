import { expect, test } from "vitest";
import { openWorkbookBytes } from "../file/index.ts";
import { recalculate } from "../sidecar/recalculation/recalculate.ts";
import { smallWorkbook } from "../testing/small-workbook.ts";

/**
 * A1:A4 hold 1, the text "2", TRUE and nothing, and A5 a long text; B1 holds 华东, F1:G1 9 and 3, I1 0, B4 ">=1", and H6 #N/A.
 * A7:A9 hold a Wednesday at 2:34, a Sunday at 18:00 and -21.5, B7:B9 texts, and C7:D9 a list with what to look up in its
 * second column.
 */
const ROWS = `<row r="1"><c r="A1"><v>1</v></c><c r="B1" t="str"><v>华东</v></c>
  <c r="F1"><v>9</v></c><c r="G1"><v>3</v></c><c r="I1"><v>0</v></c></row>
  <row r="2"><c r="A2" t="str"><v>2</v></c></row><row r="3"><c r="A3" t="b"><v>1</v></c></row>
  <row r="4"><c r="B4" t="str"><v>&gt;=1</v></c></row>
  <row r="5"><c r="A5" t="str"><v>${"a".repeat(9000)}</v></c></row>
  <row r="6"><c r="H6" t="e"><v>#N/A</v></c></row>
  <row r="7"><c r="A7"><v>45728.1069444444</v></c><c r="B7" t="str"><v>销售部A12</v></c>
  <c r="C7" t="str"><v>甲</v></c><c r="D7"><v>1</v></c></row>
  <row r="8"><c r="A8"><v>46271.75</v></c><c r="B8" t="str"><v>李四</v></c>
  <c r="C8" t="str"><v>乙</v></c><c r="D8"><v>2</v></c></row>
  <row r="9"><c r="A9"><v>-21.5</v></c><c r="B9" t="str"><v>?</v></c>
  <c r="C9" t="str"><v>丙</v></c><c r="D9"><v>3</v></c></row>`;

/** LAMBDA functions that the workbook defines. The last one calls itself without end. */
const NAMES = {
  税: "_xlpm.x,_xlpm.x*Sheet1!$F$1%",
  含税: "_xlpm.x,_xlpm.x+税(_xlpm.x)",
  环: "_xlpm.x,环(_xlpm.x)+环(_xlpm.x)",
};
const after = `<definedNames>${Object.entries(NAMES)
  .map(([name, text]) => `<definedName name="${name}">_xlfn.LAMBDA(${text})</definedName>`)
  .join("")}</definedNames>`;

const LONG = "x".repeat(64);

/** Functions that take lists of numbers. An error in a list is their result, whatever its kind. */
const TAKING_LISTS =
  `AVEDEV AVERAGE AVERAGEA DEVSQ GCD GEOMEAN HARMEAN IRR KURT LCM MAX MAXA MEDIAN MIN MINA MODE PRODUCT
  SKEW STDEV STDEV.P STDEV.S STDEVA STDEVPA SUM SUMPRODUCT SUMSQ VAR VAR.P VAR.S VARA VARPA`.split(/\s+/);

const RESULTS: Readonly<Record<string, string>> = {
  'TEXT(1234.5,"[DBNum1]")': "一千二百三十四.五",
  'TEXT(10205,"[DBNum2]")': "壹万零贰佰零伍",
  'TEXT(100010001,"[DBNum2][$-804]General")': "壹亿零壹万零壹",
  'TEXT(1234,"[dbnum2]G/通用格式元;;")&TEXT("05","[dbnum2]0角0分;;整")': "壹仟贰佰叁拾肆元零角伍分",
  'TEXT(DATE(2020,11,20),"[DBNum1]yyyy年m月d日")': "二〇二〇年十一月二十日",
  'TEXT("2024-3-15","aaaa")&TEXT(DATE(2024,3,15),"aaa")': "星期五五",
  'TEXT(0.75,"上午/下午h:mm")': "下午6:00",
  'TEXT(1.005,"0.00")': "1.01",
  '12.3456*0.0001&" "&12.35*3&" "&(4.35+1.1)&" "&(0.3-0.1)': "0.00123456 37.05 5.45 0.2",
  'DATEVALUE("2024年3月15日")': "45366",
  'DATEVALUE("2025.12.17")': "#VALUE!",
  '"2025.12.17"+0': "#VALUE!",
  'VALUE("2025.12.17")': "#VALUE!",
  'YEAR("2025.12.17")': "#VALUE!",
  'ISOWEEKNUM("2025.12.17")': "#VALUE!",
  'TIMEVALUE("下午6时")&HOUR("14时30分")': "0.7514",
  'YEAR("2024年3月15日")': "2024",
  'VALUE("(1,234.5)")+VALUE("１２")': "-1222.5",
  'VALUE("3月")': "#VALUE!",
  "RMB(1234.567)&DOLLAR(1.5)": "¥1,234.57¥1.50",
  "ISOWEEKNUM(DATE(2024,12,30))": "1",
  "ISOWEEKNUM(DATE(2020,12,31))": "53",
  "WEEKNUM(DATE(2024,12,30),21)&WEEKNUM(DATE(2024,12,30))": "153",
  'ISOWEEKNUM(DATE(2027,1,3))&" "&WEEKNUM(DATE(2027,1,4),21)&" "&ISOWEEKNUM("2027-2-3")&" "&YEAR("46000")':
    "53 1 5 2025",
  'SUM(FLOOR(ROW(1:95)/96,"0:15")*96)&" "&SUM(CEILING(ROW(1:95)/96,TIME(0,15,0))*96)&" "&ROUND(MROUND(0.369,"0:15")*96,9)&QUOTIENT("8:45","0:15")':
    "4560 4560 3535",
  'FLOOR(0.802083333333333-0.40625-TIME(9,0,0),"0:15")*96&" "&SUM(FLOOR(46000+ROW(33:67)/96-(46000+32/96),"0:15")*96)&" "&SUM(CEILING(46000+ROW(33:67)/96-(46000+32/96),"0:15")*96)&" "&FLOOR(0.29999,0.1)':
    "2 630 630 0.2",
  "ROUND(YEARFRAC(DATE(2023,7,1),DATE(2024,6,30),1)*366,9)": "365",
  "ROUND(YEARFRAC(DATE(2024,3,1),DATE(2025,2,28),1)*365,9)": "364",
  "WORKDAY.INTL(F1,G1)&WORKDAY.INTL(F1,G1,11)": "1212",
  'HOUR(A7)&":"&MINUTE(A7)&":"&SECOND(A7)&" "&HOUR(22/24)&MINUTE("6:15")': "2:34:0 2215",
  "WEEKNUM(A8,2)&ISOWEEKNUM(A8)&YEARFRAC(A8,A8+0.2,3)": "36360",
  "EDATE(A8,A9)-DATE(2024,12,6)&DAY(DATE(2024,3,-0.5))&TIME(A1,-A1,0)*1440": "02959",
  "COUPDAYSNC(DATE(2011,1,31),DATE(2011,11,15),2)": "104",
  "ROUND(DB(1000000,100000,6,7,7),2)": "15845.1",
  'MIDB("收入123元",SEARCHB("?","收入123元"),3)': "123",
  'LEFTB("中文",3)&RIGHTB("中文a",2)&MIDB("中文abc",3,3)': "中  a文a",
  "MIDB(B7,SEARCHB(B9,B7),2*LEN(B7)-LENB(B7))&LEFTB(B8,3)&MIDB(B7,3,2)&REPLACEB(B8,A1,2,B9)&REPLACEB(B8,3,2,A4)":
    "A12李 售?四李",
  "ABS(A2)+ROUND(A2,A4)+BITOR(A2,A4)&SUM(A2,A3)&AND(A3,A4)&COUNT(A2:A2,A3)&COUNTA(A4)&ROW(A9)&LEN(A4)": "60TRUE0090",
  'VLOOKUP(2,CHOOSE({1,2},D7:D9,C7:C9),2,0)&SUM(CHOOSE({1,2},D7:D9,D7:D9))&CHOOSE(D8,"a",B8)': "乙12李四",
  // SUMIF extends a sum range that is too short, which doesn't affect other formulas with the same range.
  "SUMIF(C$7:C9,C8,D7)&SUMIF(C$7:C9,C8,D7)&SUM(D7)": "221",
  "COUNTIF(D7:D9,D8)&SUMIFS(D7:D9,C7:C9,C8)&SUMIF(A1:A4,B4)": "121",
  'IF(A1,"1-2")&LEN("12:30")&UPPER("2026/9/1")&ISTEXT(CLEAN(A1))&1.50&IFERROR("3/4","")': "1-252026/9/1TRUE1.53/4",
  'ROUND(A1%%+(--"2026-9-1")-DATE(2026,9,1),6)&ROUND(YEARFRAC(DATE(2026,2,28),DATE(2024,6,30)),4)': "0.00011.6611",
  'MEDIAN(A1:A2,F1)&("a*"="abc")&SUMPRODUCT(--(C7:C9="*"))&COUNTIF(C7:C9,"*")': "5FALSE03",
  'RANK(D7,D7:D9)&RANK(3,D7:D9,1)&RANK.AVG(A1,A1:D7)&IFERROR(RANK(2,A1:A2),"?")&IFERROR(RANK(A2,A1:A2),"?")': "332.5??",
  'CODE("张")&CODE(C7)&CHAR(54992)&UNICHAR(128512)&CODE("a")&FIXED(2,A4)': "5472548343中😀972",
  'TRUNC(-238)&TRUNC(-680.49,1)&TRUNC("8.9")&SUM(TRUNC({-1.5,2.5;-3,4}))': "-238-680.482",
  'TRIM(" a   b ")&TRIM("　中")': "a b　中",
  '1/3&""': "0.333333333333333",
  '1E-7&" "&-0.00000015&" "&2^-30&" "&110101199001011230&" "&10^20':
    "0.0000001 -0.00000015 9.31322574615479E-10 110101199001011000 1E+20",
  // For a sheet that doesn't exist, the result is an error and not 0.
  'IFERROR(SUMIF(INDIRECT("Lost!A:A"),"x",INDIRECT("Lost!B:B")),"?")&IFERROR(ROWS(INDIRECT("Lost!A1:A8")),"?")&ISREF(INDIRECT("Lost!A1"))':
    "??FALSE",
  // Invalid references also result in errors, for example if they were composed with an empty cell.
  'SUM(IFERROR(INDIRECT({"\'\'!F1","!F1","F1:","F1:F","F","F1-1","F1.5","F1,G1"}),1))&SUM(INDIRECT("F1:"&"g$1"))&SUM(INDIRECT("F:F"),INDIRECT("1:1"))&INDIRECT("R1C6",FALSE)&INDIRECT("\'Sheet1\'!F1")':
    "8122299",
  // ROW must not read the cells of whole rows, which are too many.
  'SUM(ROW(1:9999))&SUM(ROW(INDIRECT("1:"&F1)))&ROW(B7:C9)&ROW(OFFSET(A1,3,0))': "499950004574",
  "LEFT(DATE(2024,1,31),4)": "4532",
  "ROUND(AVERAGEA(A1:A4),4)": "0.6667",
  'IF(B1,"y","n")': "#VALUE!",
  'IF("true",IF(A4,"y","n"))&IF("false",1,2)&CONCAT(IFERROR(IF({1,"x",0},"y","n"),"?"))': "n2y?n",
  // Texts other than Booleans are errors as arguments, and are ignored in cells.
  'AND(1,"TRUE")&OR(0,"true")&NOT("FALSE")&AND(1,B1)&XOR(1,{"x"})': "TRUETRUETRUETRUETRUE",
  'IFERROR(AND(1,"x,y"),"?")&IFERROR(OR(1,"1"),"?")&IFERROR(XOR(1,""),"?")&IFERROR(NOT("x"),"?")': "????",
  'ISO.CEILING(-4.3,-2)&JIS("a1")&ROUND(PERCENTOF({1,2},{1,2,5}),3)': "-4ａ１0.375",
  'REGEXTEST("Nr. 12","nr\\. \\d+")&REGEXTEST("Nr. 12","nr\\. \\d+",1)&REGEXTEST("a-1","a\\-\\d")&IFERROR(REGEXTEST("a","("),"?")':
    "FALSETRUETRUE?",
  'DISPIMG("ID_7",1)': '=DISPIMG("ID_7",1)',
  // A simple search for these patterns would take years.
  'REGEXTEST(REPT("a",60)&"b","^(a|aa)+$")&REGEXMATCH(REPT("a",60)&"b","(a|a)*c")&REGEXTEST(REPT("x",9000),"x*x*x*x*y")':
    "FALSEFALSEFALSE",
  'IFERROR(SEARCH("*a*a*a*a*a*a*b",REPT("a",9000)),"?")&COUNTIF(A1:A5,"*a*a*a*a*a*a*b")&IFERROR(MATCH("*a*a*a*a*a*a*b",A5:B5,0),"?")':
    "?0?",
  'SEARCH("a*?c","xxabbc")&SEARCH("~?b*","a?b")&SEARCH("*b","ab")&COUNTIF(A1:B4,"华*")&COUNTIF(A1:B4,"*华")&COUNTIF(B1:B4,"?东")&MATCH("华*",A1:B1,0)':
    "3211012",
  'XLOOKUP("*",C7:C9,D7:D9,"?",0,-1)&XLOOKUP("*",C7:C9,D7:D9,"?",2,-1)&XMATCH("?",B7:B9)&XMATCH("乙",C7:C9,0,2)&SEARCH("~~","a~b")':
    "?3322",
  'REGEXREPLACE(REPT("a",900)&"-1-2","a*-(\\d+)-(\\d+)","$2.$1")&REGEXEXTRACT(REPT("a",900)&"12b","a+a+(\\d+)b")':
    "2.112",
  'REGEXTEST("Pa55word","^(?=.*\\d)(?=.*[a-z]).{8,}$")&REGEXTEST(REPT("ab",20),"^(?:(a|b)\\1?)+c$")': "#VALUE!",
  '(B1="*")&(B1="?东")&("10*2"="10*20")&("a*"="A*")&NOT(B1="x")&COUNTIF(B1:B4,"*东")': "FALSEFALSEFALSETRUETRUE1",
  '(1+--2)&(2*--3)&(10/--2)&"a"&--"3"&(+--3)&(1---2)&(2--3)&(--F1^2)&(1E-5*--1E+5)&(2^-+1)': "365a33-158110.5",
  'SUMPRODUCT((F1:G1>1)*--(F1:G1>3),F1:G1)&SUMPRODUCT(--(F1:G1>1)+--(F1:G1>3))&--"12"+--"3"': "9315",
  'SUM({1,-2})&"a--b"&- -3': "-1a--b3",
  "(G1>2.50)&(3=3.00)&(-2.5=-2.50)&MATCH(1.50,{1.50;2},0)&SUM({1.50,2.0})&(1.5E+2=150)&(F1>002)&IF(1.0,1,2)&(.5=0.5)":
    "TRUETRUETRUE13.5TRUETRUE1TRUE",
  'SUM(1:1)&SUM(F$1:F1)&IFERROR(A1/0,3.80)&"2.50"&LOG10(100)': "1393.82.502",
  '(G1-(F1-1))%&50%%&-"2"&(- 5)&(2 - - 5)&-F1^2&-F1%&PI( )&IF(-TRUE=-1,"y")': "-0.050.005-2-5781-0.093.14159265358979y",
  "SUM((F1:G1,D7:D9),1)&SUM(C7:D9 D8:D99)&COUNT((F1:G1,D7:D8))&SMALL((F1:G1,D7:D10),1)&IFERROR(A1:A2 D7:D8,0)":
    "195410",
  "RANK(D8,(F1:G1,D7:D9))&RANK(G1,(F1,G1),1)&AREAS((F1,D7:D9))&AREAS(F1)&INDEX((F1,G1),1,1,2)": "41213",
  'INDEX({"a,b;c","d""}"},1,1)&INDEX({"a,b;c","d""}"},1,2)&SUM(sheet1!f1, SHEET1!G1)&COUNT(,1)&MAX(,-1)':
    'a,b;cd"}1220',
  '(""=A4)&(FALSE=A4)&("">A4)&(TRUE<>1)&(1<TRUE)&("a"<TRUE)&("丙"<"乙")&("z"<"甲")&("B">"a")':
    "TRUETRUEFALSETRUETRUETRUETRUETRUETRUE",
  "LET(x,1,LET(X,x+1,x*10)+x)&LET(half,LAMBDA(a1,a1/2),half(half(F1-1)))&IFERROR(NOSUCH(1),7)": "2127",
  '("2024年3月15日"+1)&--"１２"': "4536712",
  "LET(x,LET(x,F1,x*2),x+1)&SUM(LET(x,MAP(F1:G1,LAMBDA(x,x*2)),x))": "1924",
  'IFS(F1=1,1/0,TRUE,G1)&IFS(TRUE,5,NA(),3)&IFERROR(IFS(1/0,1,TRUE,2),"?")': "35?",
  'IFERROR(STDEV(C7:C9),"?")&IFERROR(VAR.S(C7:C9,A4),"?")&VAR(F1:G1)&STDEV(F1,F1)': "??180",
  'CONCAT("a",NA())': "#N/A",
  ...Object.fromEntries(
    TAKING_LISTS.flatMap((name) => [
      [`${name}(F1:H1/{1,0,1})`, "#DIV/0!"],
      [`${name}(IF({1,2,3}=2,NA(),5))`, "#N/A"],
    ]),
  ),
  "800000+SUM(PPMT(6%/52,ROW(1:26),26,800000))=0": "TRUE",
  "IFNA(AVERAGE(1,H5:H6*2),0)&IFNA(LARGE(H5:H6*1,1),0)&IFNA(NPV(1,H5:H6*1),0)": "000",
  // Repeating a comparison in a formula must not change its result.
  '(I1="")&(I1="")&(I1=0)&(A2=2)&(A2="2")&(A2=2)': "FALSEFALSETRUEFALSETRUEFALSE",
  "ISNA(H6>1)&ISNA(H6<1)&ISNA(H6=1)&ISNA(SUM(--(H5:H6>1)))": "TRUETRUETRUETRUE",
  // A cell can't contain more than 32,767 characters.
  'LEN(REPT("a",32766)&"b")&LEN(SUBSTITUTE(REPT("a",16383),"a","bc"))': "3276732766",
  'REPT("a",32766)&"bc"': "#VALUE!",
  'SUBSTITUTE(REPT("a",16384),"a","bc")': "#VALUE!",
  'CONCAT(REPT({"a";"b"},16384))': "#VALUE!",
  'REPLACE(REPT("a",32767),1,0,"b")': "#VALUE!",
  "COUNTBLANK(#REF!)": "#REF!",
  "COUNTIF(#REF!,1)": "#REF!",
  "SUMIFS(D7:D9,#REF!,1)": "#REF!",
  'SUM(COUNTIFS(C7:C9,{"甲","乙"},D7:D9,{1;2}))&SUM(SUMIFS(D7:D9,C7:C9,{"甲","丙"},D7:D9,">2"))': "23",
  // A million results would be useless, and would block the page.
  "COUNTIFS(A1:A1000,A1:A1000,B1:B1000,A1:ALL1)": "#SPILL!",
  "SUMIF(#REF!,A1,#REF!)": "#REF!",
  "SUBTOTAL(9,#REF!)": "#REF!",
  "RANK(1,#REF!)": "#REF!",
  "COUNTIF(H6:H6,#N/A)&IF(TRUE,1,#REF!)&CHOOSE(1,2,#REF!)&COUNT(#REF!)": "1120",
  'XLOOKUP(1,#REF!,A1:A3,"none")': "#REF!",
  "FREQUENCY(A1:A3,#REF!)": "#REF!",
  'COUNTIFS(H:H,"#N/A",B:B,"")&COUNTIFS(H:H,#REF!,B:B,"")&COUNTIFS(H6:H7,"<>#N/A")': "101",
  "LAMBDA(SUM(1),2)": "#VALUE!",
  '含税(税(100))&SUM(MAP({1,2},税))&IFERROR(环(1),"?")&IFERROR(没有(1),"?")': "9.810.27??",
  'TEXT(67,"[DBNum2]0角0分;;"&"整")': "陆角柒分",
  'LOOKUP("座",{"张伟","abc","陈静"})&MATCH("座",{"张伟";"王芳"})&MATCH("李",{"陈","王","张"},1)': "陈静21",
  'XLOOKUP("b",{"z";"aa";"a";"c"},{1;2;3;4},,-1)&XMATCH("b",{"z";"aa";"a";"c"},1)&MATCH("b",{"d";"c";"a"},-1)': "242",
  'MATCH("b",{"a";"b";"b";"b";"c"})&LOOKUP(2,{1;2;2;2;3},{1;2;3;4;5})&MATCH(2,{3;2;1},-1)': "442",
  "MATCH(3,{1,3,3,5},1)&SUM(MATCH({3,4,9},{1;3;3;5}))&MATCH(9E+307,C1:H1)&MATCH(3,{5,3,3,1},-1)&MATCH(3,{1,3,3},0)":
    "310522",
  "SUM(A1*{3,10})&MAX(A1*{3,10,20}%-{0,1,2},0)&SUM(-{1,2})": "130.03-3",
  'COUNTIF(A1:A4,">=0.50")&COUNTIF(A1:A4,B4)': "11",
  'TEXTJOIN(" ",1,SORT({"陈静";"产品一";"apple";"产品A";"A10";"周杰";"A2";7}))':
    "7 A10 A2 apple 产品A 产品一 陈静 周杰",
  'CONCAT(SORT({"b",1;"a",2;"b",3;"a",4},{1,2},{1,-1}))&CONCAT(SORT({2,1,2;3,4,1},{1;2},1,TRUE))': "a4a2b3b1122413",
  'TEXTJOIN("",1,SORTBY({1;2;3;4},{"陈";"b";"阿";2},-1))': "1324",
  'IFERROR(TEXT(F1-10.5,"h:mm"),"?")&TEXT(-1.5,"[h]:mm")&IFERROR(TEXT(1E9,"aaaa"),"?")&TEXT(5,"")&TEXT(0.5,"h:mm")':
    "?-36:00?12:00",
  'IFERROR(YEAR(20260506),"?")&YEAR(2958465)&IFERROR(EDATE(2958466,1),"?")': "?9999?",
  '("(20)"+0)&("1 1/2"+0)&("￥100"+0)&VALUE("￥1,000.5")&ABS("50%")&IFERROR("0x10"+0,"?")&IFERROR(VALUE("Infinity"),"?")':
    "-201.51001000.50.5??",
  "ISTEXT(CLEAN(TRUE))&PROPER(TRUE)&LEFT(TRUE,2)": "TRUETrueTR",
  'PROPER("STRAßE Ⅱ cafe\u0301s")&UPPER("straße")&LOWER("ÉCOLE")': "Straße Ⅱ Cafe\u0301sSTRAẞEécole",
  'SEARCH("é","Weißer Café")&SEARCH(" ","Weißer Bär am",8)&SUM(SEARCH("e",{"Maße","Tee"}))&SEARCH("SS","Maß")&SEARCHB("e","中Maße")':
    "1111636",
  'SUM(MOD(MID({"110";"121"},3,1),2))&SUM(ROUND({"1.4","2.6"},{"0"}),ABS({"-3"}),TRUNC({"4.5"}),SQRT({"4"}))&SUM(POWER(2,{"3"}))':
    "1138",
  "ROUND(1E15,2)-1E15&ROUNDUP(123456789012.345,2)&ROUND(1E15+7,1)-1E15": "0123456789012.357",
  // In files, half an hour has only 15 digits.
  "FLOOR(0.0208333333333333,1/48)*48&MOD(0.104166666666667,1/48)&QUOTIENT(0.104166666666667,1/48)&MOD(123456789013,10)":
    "1053",
  'SUM(D7:IF(A1=1,D9,D7))&SUM(D7:XLOOKUP("丙",C7:C9,D7:D9))&SUM(SWITCH(A1,1,D7,D8):D9)&IFNA(SUM(D7:INDEX(D7:D9,MATCH(5,D7:D9,0))),"?")':
    "666?",
  'SUM(Sheet1!D7:INDIRECT("Sheet1!D"&9))&SUM(Sheet1!D7:INDEX(Sheet1!D:D,9))&SUM(D7:OFFSET(Sheet1!D7,2,0))': "666",
  "SUM(D7:D8:D9)&SUM(Sheet1!D9:C8:D7)&COUNT(C7:C8:D9)": "663",
  // These functions use a binary search like other spreadsheets, which determines the result in an unsorted list.
  'MATCH(10,{5,0,20,3,8,1})&MATCH("*",C7:C9,-1)&MATCH("*",{"b","a","c"},-1)&MATCH(4,{9,5,4,4,1},-1)&IFERROR(MATCH(9,{5,1},-1),"?")':
    "2333?",
  "LARGE((D7:D9,C1:C3),2)&SMALL((C1:C3,D7:D9),1)&IFERROR(LARGE((C1:C2,C3:C4),1),0)": "210",
  // The engine's cache uses a short hash of a formula, which is the same for these two.
  [`RIGHT("${LONG}ysd4whxx",8)`]: "ysd4whxx",
  [`RIGHT("${LONG}xiw9lx8t",8)`]: "xiw9lx8t",
};

test("functions have the same results as in other spreadsheets", async () => {
  const sheetId = "sheet-1";
  const formulas = Object.keys(RESULTS);
  const { cells } = await recalculate(await openWorkbookBytes(smallWorkbook([{ rows: ROWS }], { after }), "a.xlsx"), {
    edits: formulas.map((formula, row) => ({ sheetId, row, column: 4, input: `=${formula}` })),
    reads: [{ sheetId, range: { startRow: 0, endRow: formulas.length - 1, startColumn: 4, endColumn: 4 } }],
  });
  const found = Object.fromEntries(cells.map(({ row, formatted }) => [formulas[row], formatted]));
  expect(found).toEqual(RESULTS);
});
