/** Lists the arguments of functions that are ranges, and those that are computed for all cells of a range at once. */

/** Whether the argument with this index belongs to the set. */
type Place = (place: number) => boolean;

export const from =
  (first: number): Place =>
  (place) =>
    place >= first;
export const only =
  (...places: number[]): Place =>
  (place) =>
    places.includes(place);

export type PlacesOfFunctions = readonly (readonly [isMeant: Place, names: string])[];

export const byFunction = (places: PlacesOfFunctions): ReadonlyMap<string, Place> =>
  new Map(places.flatMap(([isMeant, names]) => names.split(/\s+/).map((name) => [name, isMeant] as const)));

/**
 * The arguments for which a single cell counts as a range. For example, texts and Booleans in it aren't added up, or
 * its position is needed.
 */
const TAKING_RANGES: PlacesOfFunctions = [
  [
    from(0),
    `SUM SUMSQ PRODUCT SUMPRODUCT SUMX2MY2 SUMX2PY2 SUMXMY2 GCD LCM MULTINOMIAL MDETERM MINVERSE MMULT IMPRODUCT IMSUM
    PERCENTOF AND OR XOR AVEDEV AVERAGE AVERAGE.WEIGHTED AVERAGEA CHISQ.TEST CHITEST CORREL COUNT COUNTA COUNTBLANK COVAR
    COVARIANCE.P COVARIANCE.S DEVSQ F.TEST FTEST FREQUENCY GEOMEAN GROWTH HARMEAN INTERCEPT KURT LINEST LOGEST MAX MAXA
    MEDIAN MIN MINA MODE MODE.MULT MODE.SNGL PEARSON RSQ SKEW SKEW.P SLOPE STDEV STDEV.P STDEV.S STDEVA STDEVP STDEVPA
    STEYX TREND VAR VAR.P VAR.S VARA VARP VARPA`,
  ],
  [from(0), "DAVERAGE DCOUNT DCOUNTA DGET DMAX DMIN DPRODUCT DSTDEV DSTDEVP DSUM DVAR DVARP"],
  [
    from(0),
    "ARRAYTOTEXT COLUMN COLUMNS ROW ROWS FILTER FLATTEN HSTACK SORT SORTBY TOCOL TOROW TRANSPOSE UNIQUE VSTACK",
  ],
  [from(0), "ANCHORARRAY AREAS CELL CUBE FORMULATEXT INTERSECTION ISFORMULA ISREF SHEET SINGLE TYPE"],
  // For the engine, the percent sign only changes the format of a number, but 5%% in a cell is 0.0005.
  [from(0), "DIVIDED"],
  [from(0), "BYCOL BYROW LAMBDA LET MAKEARRAY MAP REDUCE SCAN"],
  [
    only(0),
    `ARRAY_CONSTRAIN CHOOSECOLS CHOOSEROWS DROP EXPAND INDEX IRR LARGE MIRR OFFSET PERCENTILE PERCENTILE.EXC PERCENTILE.INC
    PERCENTRANK PERCENTRANK.EXC PERCENTRANK.INC QUARTILE QUARTILE.EXC QUARTILE.INC SMALL TAKE TRIMMEAN WRAPCOLS WRAPROWS
    Z.TEST ZTEST`,
  ],
  [only(0, 1), "PROB T.TEST TTEST XIRR"],
  [only(0, 2), "AVERAGEIF COUNTIF SUMIF"],
  [only(1), "FVSCHEDULE HLOOKUP MATCH RANK RANK.AVG RANK.EQ VLOOKUP XMATCH"],
  [only(1, 2), "FORECAST FORECAST.LINEAR LOOKUP XLOOKUP XNPV"],
  [only(2), "NETWORKDAYS WORKDAY"],
  [only(3), "NETWORKDAYS.INTL SERIESSUM WORKDAY.INTL"],
  [from(1), "CHOOSE IF NPV SUBTOTAL"],
  [from(2), "AGGREGATE"],
  [(place) => place % 2 === 0, "COUNTIFS"],
  [(place) => place === 0 || place % 2 === 1, "AVERAGEIFS MAXIFS MINIFS SUMIFS"],
];

export const RANGES_OF = byFunction(TAKING_RANGES);

/** Functions that process all cells of a range as single values. */
const TAKING_ALL_CELLS = byFunction([
  [from(0), "CONCAT N SHEETS T"],
  [only(1), "GETPIVOTDATA"],
  [from(2), "TEXTJOIN"],
]);

export const takesRange = (name: string, place: number): boolean =>
  (RANGES_OF.get(name)?.(place) ?? false) || (TAKING_ALL_CELLS.get(name)?.(place) ?? false);

/** Functions that compute their arguments for all cells at once, even if the formula isn't an array formula. */
const COMPUTING_ARRAYS = byFunction([
  [
    from(0),
    `SUMPRODUCT SUMX2MY2 SUMX2PY2 SUMXMY2 MDETERM MINVERSE MMULT TRANSPOSE CHISQ.TEST CHITEST CORREL COVAR COVARIANCE.P
    COVARIANCE.S F.TEST FTEST GROWTH INTERCEPT LINEST LOGEST PEARSON RSQ SLOPE STEYX TREND`,
  ],
  [
    from(0),
    `ARRAYTOTEXT BYCOL BYROW CHOOSECOLS CHOOSEROWS DROP EXPAND FILTER FLATTEN GROUPBY HSTACK LAMBDA LET MAKEARRAY MAP
    PERCENTOF PIVOTBY REDUCE SCAN SORT SORTBY TAKE TOCOL TOROW TRIMRANGE UNIQUE VSTACK WRAPCOLS WRAPROWS`,
  ],
  [only(0), "INDEX"],
  [only(0, 1), "PROB T.TEST TTEST"],
  [only(1, 2), "FORECAST FORECAST.LINEAR LOOKUP XLOOKUP"],
  [only(1), "XMATCH"],
  [from(2), "AGGREGATE"],
]);

export const computesArrays = (name: string, place: number): boolean => COMPUTING_ARRAYS.get(name)?.(place) ?? false;

type Result = (place: number, count: number) => boolean;

/** The arguments of which a function chooses one as its result, by their place and the number of arguments. */
export const RESULTS_OF = {
  IF: (place) => place > 0,
  IFS: (place) => place % 2 === 1,
  SWITCH: (place, count) => place > 0 && (place % 2 === 0 || place === count - 1),
} as const satisfies Record<string, Result>;
