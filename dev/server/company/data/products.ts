/*
 * Makes the product catalogue by crossing series, kinds and variants. Code, name, finish and price
 * follow from the positions in the three lists, while stock, description and stamps are drawn from
 * one `Chance`. The order of the lists is therefore part of the data: moving an entry changes the
 * codes, and with them the ids.
 */
import type { Row } from "../../store/model";
import { Chance, idOf } from "./chance";
import type { Days } from "./days";
import { colleagues } from "./office";
import { stamps } from "./stamps";

/**
 * Cuts at the bare comma and trims nothing, so a space after a comma would end up in the names.
 */
const list = (text: string) => text.split(",");

/**
 * The first two letters of a series open its product codes, so they have to differ from those of
 * the others. The position raises the price, from a factor of 0.90 for the first series to 1.26
 * for the last.
 */
const series = list("Alder,Birch,Cormorant,Dune,Ember,Fjord,Gannet,Harbour,Islet,Juniper");
const finishes = list(
  "oak,ash,walnut,white,black,sage,clay,sand,slate,cherry,ivory,moss,navy,rust,pearl,graphite,honey,olive,plum,sky",
);

/** What there is of every series: kind, category, price of the smallest, sizes. */
const kinds = [
  ["desk", "Desks", 340, "120 × 60,120 × 80,140 × 80,160 × 80,180 × 90"],
  ["standing desk", "Desks", 620, "120 × 70,140 × 70,140 × 80,160 × 80,180 × 80"],
  ["corner desk", "Desks", 480, "160 × 120,160 × 140,180 × 120,180 × 140,200 × 160"],
  ["meeting table", "Tables", 540, "160 × 90,180 × 90,200 × 100,240 × 110,320 × 120"],
  ["side table", "Tables", 95, "40,45,50,55,60"],
  ["canteen table", "Tables", 310, "120 × 80,140 × 80,160 × 80,180 × 80,200 × 90"],
  ["office chair", "Seating", 260, "S,M,L,XL,XXL"],
  ["visitor chair", "Seating", 120, "with arms,without arms,stackable,on castors,padded"],
  ["bar stool", "Seating", 110, "60,65,70,75,80"],
  ["bench", "Seating", 180, "100,120,140,160,180"],
  ["armchair", "Seating", 430, "low,high,swivel,with footrest,with headrest"],
  ["sofa", "Seating", 890, "2 seats,2.5 seats,3 seats,corner left,corner right"],
  ["shelf", "Storage", 85, "60 × 180,80 × 180,100 × 180,80 × 220,100 × 220"],
  ["bookcase", "Storage", 210, "2 levels,3 levels,4 levels,5 levels,6 levels"],
  ["cabinet", "Storage", 290, "80 × 75,80 × 110,100 × 110,100 × 150,120 × 195"],
  ["locker", "Storage", 160, "1 door,2 doors,4 doors,6 doors,8 doors"],
  ["coat stand", "Storage", 70, "150,160,170,180,190"],
  ["desk lamp", "Lighting", 65, "clamp,foot,wall,long arm,twin"],
  ["pendant lamp", "Lighting", 140, "30,40,50,60,80"],
  ["floor lamp", "Lighting", 190, "140,150,160,170,180"],
  ["acoustic panel", "Acoustics", 55, "60 × 60,60 × 120,80 × 120,100 × 120,120 × 120"],
  ["partition", "Acoustics", 230, "120 × 140,140 × 140,160 × 140,160 × 160,180 × 180"],
  ["phone booth", "Acoustics", 4200, "1 person,2 people,3 people,4 people,6 people"],
  ["planter", "Accessories", 48, "20,30,40,50,60"],
  ["whiteboard", "Accessories", 130, "90 × 60,120 × 90,150 × 100,180 × 120,240 × 120"],
] as const;

/** All kinds of all series in some variants: 1,250 products, or with every size in every finish 25,000. */
export function makeProducts(seed: number, days: Days, size: "small" | "large"): Row[] {
  // Small and large catalogues use up the draws differently, so a product found in both keeps its
  // name and price but may differ in stock or description.
  const chance = new Chance(seed, "products");
  // Five variants are one of each size; 100 are five sizes in 20 finishes.
  const variants = size === "large" ? 100 : 5;
  return series.flatMap((name, first) =>
    kinds.flatMap(([kind, Category, price, sizes], second) =>
      Array.from({ length: variants }, (_, variant) => {
        // Every kind must list five sizes, as `place` runs from 0 to 4. Each step adds 18 per cent
        // of the base price: the Alder desk costs 340 × 0.9 = 306.00 at place 0 and 340 × 1.72 ×
        // 0.9 = 526.32 at place 4, rounded to 526.00.
        const place = variant % 5;
        // For one size the first term runs from 0 to 19 in the large catalogue, so it meets each
        // of the 20 finishes once. In the small one the first Alder desks take finishes 0, 3, 6, 9
        // and 12: oak, white, clay, cherry and navy.
        const finish = finishes[(Math.floor(variant / 5) + place * 3 + first + second) % finishes.length];
        // The corner desk, at position 2, of Alder in variant 7 becomes AL-1207. Two digits are
        // enough for the variant because it ends at 99.
        const Code = `${name.slice(0, 2).toUpperCase()}-${10 + second}${String(variant).padStart(2, "0")}`;
        // Drawn once and used for two columns, so that a product that is not available has no
        // stock.
        const isAvailable = chance.is(0.94);
        return {
          Id: idOf(`Product ${Code}`),
          Name: `${name} ${kind}, ${list(sizes)[place]}, ${finish}`,
          Code,
          Category,
          Price: Math.round(price * (1 + place * 0.18) * (0.9 + first * 0.04)).toFixed(2),
          Unit: "piece",
          InStock: isAvailable ? chance.between(0, 240) : 0,
          IsAvailable: isAvailable,
          Description: chance.is(0.3) ? `Made to order in ${chance.between(2, 8)} weeks.` : null,
          ...stamps(days, chance, colleagues.ann.id, -900),
        };
      }),
    ),
  );
}
