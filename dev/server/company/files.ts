import { logo } from "./pictures/logo";
import { portrait } from "./pictures/portrait";

/** The ways in which files are made, by the first word of what stands for them. */
const makers: Record<string, (...parts: string[]) => Buffer> = {
  portrait: (looks = "", age = "", name = "") => portrait(looks, Number(age), name),
  logo: (name = "", design) => logo(name, Number(design)),
  document: (...title) => makeDocument(title.join("/")),
  zeros: (length) => Buffer.alloc(Number(length)),
};

/**
 * Makes the file for which this text stands in a binary column: "portrait/woman/38/Ann". A company has too many pictures to
 * draw them all before somebody looks.
 */
export function makeFile(recipe: string): Buffer {
  const [kind = "", ...parts] = recipe.split("/");
  return makers[kind]?.(...parts) ?? Buffer.alloc(0);
}

/** A picture as text, for places that keep it so. */
export const pictureText = (recipe: string) => makeFile(recipe).toString("base64");

/** One page that says what it is. */
function makeDocument(title: string): Buffer {
  const text = title.replace(/[^ -~]/g, "?").replace(/[\\()]/g, "\\$&");
  const page = `BT /F1 24 Tf 72 720 Td (${text}) Tj ET`;
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    "<</Type/Pages/Kids[3 0 R]/Count 1>>",
    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>",
    `<</Length ${page.length}>>stream\n${page}\nendstream`,
    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
  ];
  let file = "%PDF-1.4\n";
  const places = objects.map((object, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(place).padStart(10, "0")} 00000 n \n`;
  });
  const end = `trailer<</Size ${objects.length + 1}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF\n`;
  return Buffer.from(`${file}xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${places.join("")}${end}`, "latin1");
}
