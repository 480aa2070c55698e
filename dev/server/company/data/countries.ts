/*
 * Lists the countries that accounts and their people can come from, each with the language that
 * names them and with patterns for phone numbers and postcodes. The patterns are only data here:
 * whoever makes a row puts a random digit in place of each "#" and leaves the other characters as
 * they are. The shares add up to 100, so a country that is added or enlarged should take its part
 * from others if they are to remain percentages.
 */
import type { LanguageName } from "./languages";

/** A place: its name, latitude, longitude, postcode and the beginning of its phone numbers; "#" stands for any digit. */
type City = readonly [name: string, latitude: number, longitude: number, postcode: string, phone: string];

/**
 * One entry of the list below. Names of countries are in English, whereas cities are spelt as at
 * home, such as Köln, Wien or Львів.
 */
export interface Country {
  /**
   * Two capital letters as in ISO 3166-1, different for each entry; the United Kingdom is "GB" and
   * Ukraine "UA", while "uk" is a language.
   */
  readonly code: string;
  readonly name: string;
  /**
   * A key of `languages`, checked by the compiler. Several countries may share one: "en" serves
   * three of them and "de" two, and their people then draw from the same names, streets and jobs.
   */
  readonly language: LanguageName;
  /** Of every hundred accounts, about so many. */
  readonly share: number;
  /**
   * A pattern for the whole country, not for a city. The number of "#" limits how many different
   * numbers there are: "+49 171 39200##" has 100 and "+44 7700 900###" has 1000, so two people can
   * get the same one.
   */
  readonly mobile: string;
  /**
   * At least one; Poland, Sweden, Israel and Brazil have just one. Latitude stands before
   * longitude, and south and west are negative, as in Curitiba with -25.4297 and -49.2711. A "#"
   * may stand anywhere in a postcode: "10#0" can become 1070.
   */
  readonly cities: readonly City[];
}

/** Phone numbers are such as no subscriber has, wherever a country keeps some free. */
export const countries: readonly Country[] = [
  {
    code: "GB",
    name: "United Kingdom",
    language: "en",
    share: 21,
    mobile: "+44 7700 900###",
    cities: [
      ["London", 51.5136, -0.0983, "EC# #LQ", "+44 20 7946 0###"],
      ["Manchester", 53.4794, -2.2453, "M# #RT", "+44 161 496 0###"],
      ["Bristol", 51.4552, -2.5967, "BS# #DN", "+44 117 496 0###"],
      ["Leeds", 53.7975, -1.5437, "LS# #HP", "+44 113 496 0###"],
      ["Edinburgh", 55.9486, -3.2008, "EH# #BW", "+44 131 496 0###"],
      ["Cardiff", 51.4816, -3.1791, "CF1# #TY", "+44 29 2018 0###"],
    ],
  },
  {
    code: "DE",
    name: "Germany",
    language: "de",
    share: 18,
    mobile: "+49 171 39200##",
    cities: [
      ["Hamburg", 53.5503, 10.0007, "2035#", "+49 40 66969###"],
      ["Berlin", 52.5206, 13.3862, "1011#", "+49 30 23125###"],
      ["Köln", 50.9384, 6.9543, "5066#", "+49 221 4710###"],
      ["München", 48.1372, 11.5755, "8033#", "+49 89 99998###"],
      ["Frankfurt am Main", 50.1109, 8.6821, "6031#", "+49 69 90009###"],
    ],
  },
  {
    code: "US",
    name: "United States",
    language: "en",
    share: 9,
    mobile: "+1 617 555 01##",
    cities: [
      ["Boston, MA", 42.3555, -71.0605, "0210#", "+1 617 555 01##"],
      ["Portland, OR", 45.5202, -122.6742, "9720#", "+1 503 555 01##"],
      ["Chicago, IL", 41.8837, -87.6289, "6060#", "+1 312 555 01##"],
    ],
  },
  {
    code: "FR",
    name: "France",
    language: "fr",
    share: 7,
    mobile: "+33 6 39 98 ## ##",
    cities: [
      ["Lyon", 45.7578, 4.832, "6900#", "+33 4 65 71 ## ##"],
      ["Nantes", 47.2184, -1.5536, "4400#", "+33 2 61 91 ## ##"],
      ["Paris", 48.8606, 2.3376, "7500#", "+33 1 99 00 ## ##"],
    ],
  },
  {
    code: "ES",
    name: "Spain",
    language: "es",
    share: 6,
    mobile: "+34 600 0## ###",
    cities: [
      ["Valencia", 39.4699, -0.3763, "4600#", "+34 960 0## ###"],
      ["Sevilla", 37.3891, -5.9845, "4100#", "+34 954 0## ###"],
    ],
  },
  {
    code: "IT",
    name: "Italy",
    language: "it",
    share: 6,
    mobile: "+39 320 0## ####",
    cities: [
      ["Bologna", 44.4949, 11.3426, "4012#", "+39 051 0## ###"],
      ["Torino", 45.0703, 7.6869, "1012#", "+39 011 0## ####"],
    ],
  },
  {
    code: "NL",
    name: "Netherlands",
    language: "nl",
    share: 6,
    mobile: "+31 6 0### ####",
    cities: [
      ["Utrecht", 52.0907, 5.1214, "351# KL", "+31 30 0## ####"],
      ["Rotterdam", 51.9225, 4.4792, "301# GE", "+31 10 0## ####"],
    ],
  },
  {
    code: "UA",
    name: "Ukraine",
    language: "uk",
    share: 5,
    mobile: "+380 67 0## ## ##",
    cities: [
      ["Львів", 49.8397, 24.0297, "7900#", "+380 32 0## ## ##"],
      ["Київ", 50.4501, 30.5234, "0100#", "+380 44 0## ## ##"],
    ],
  },
  {
    code: "AT",
    name: "Austria",
    language: "de",
    share: 5,
    mobile: "+43 660 0## ####",
    cities: [
      ["Wien", 48.2082, 16.3738, "10#0", "+43 1 0## ## ##"],
      ["Graz", 47.0707, 15.4395, "801#", "+43 316 0## ###"],
    ],
  },
  {
    code: "IE",
    name: "Ireland",
    language: "en",
    share: 4,
    mobile: "+353 85 0## ####",
    cities: [
      ["Dublin", 53.3441, -6.2675, "D0# X2A#", "+353 1 0## ####"],
      ["Cork", 51.8979, -8.4706, "T12 K#C#", "+353 21 0## ####"],
    ],
  },
  {
    code: "PL",
    name: "Poland",
    language: "pl",
    share: 4,
    mobile: "+48 500 0## ###",
    cities: [["Gdańsk", 54.352, 18.6466, "80-8##", "+48 58 0## ## ##"]],
  },
  {
    code: "SE",
    name: "Sweden",
    language: "sv",
    share: 4,
    mobile: "+46 70 174 06 ##",
    cities: [["Göteborg", 57.7072, 11.9668, "411 0#", "+46 31 390 06 ##"]],
  },
  {
    code: "IL",
    name: "Israel",
    language: "he",
    share: 3,
    mobile: "+972 50 0## ####",
    cities: [["חיפה", 32.8191, 34.9983, "3303#0#", "+972 4 0## ####"]],
  },
  {
    code: "BR",
    name: "Brazil",
    language: "pt",
    share: 2,
    mobile: "+55 41 9 0###-####",
    cities: [["Curitiba", -25.4297, -49.2711, "800#0-0##", "+55 41 0###-####"]],
  },
];
