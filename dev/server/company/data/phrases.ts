/**
 * Turns compact blocks of text into typed sets of phrases, one for each of four languages. `lines`
 * cuts a block into trimmed lines, `plans` parses such lines into minutes, subject and result, and
 * `wishes` combines things with places. This runs once, when the module loads, and the finished
 * sets are gathered by language code in `phrases`. Placeholders stay in the texts as they are, so
 * whoever takes a phrase has to fill them in.
 */
export interface Plan {
  /**
   * Read from the digits at the start of a line; it is NaN if the line does not have the expected
   * form.
   */
  readonly minutes: number;
  /**
   * May still hold a placeholder, while the results in all four sets have none.
   */
  readonly subject: string;
  /** How it went. */
  readonly result: string;
}

/** What a customer asks for, and where it is to stand. */
export interface Wish {
  /**
   * The thing and the place joined by a space, such as "Desks for the training rooms".
   */
  readonly name: string;
  /** A word in the names of the products that will do. */
  readonly product: string;
}

/** What colleagues write, in the language of whoever writes: "{who}", "{firm}" and "{deal}" stand for what it is about. */
export interface Phrases {
  /**
   * Subjects here name either {who} or {firm}, so both must be known before a meeting is picked.
   */
  readonly meeting: readonly Plan[];
  /**
   * Subjects here name {who} only, in all four languages.
   */
  readonly call: readonly Plan[];
  /**
   * The only list in which {deal} occurs, next to {firm} and {who}. The Hebrew set has no {deal},
   * so a task is not sure to mention one.
   */
  readonly task: readonly Plan[];
  /**
   * Subjects here name {who} only, as with calls. These are the shortest lists, down to a single
   * entry in Ukrainian and Hebrew, so repeats are to be expected.
   */
  readonly email: readonly Plan[];
  /**
   * Holds every thing with every place, so its length is the product of the two: 13 things and 25
   * places make 325 wishes in English, while Hebrew has 5 times 5, which is 25.
   */
  readonly deals: readonly Wish[];
  /**
   * Complete notes without placeholders, which can be used as they stand.
   */
  readonly aboutPeople: readonly string[];
  /**
   * Complete notes as well; a firm's name is not filled in anywhere.
   */
  readonly aboutFirms: readonly string[];
  /**
   * A fixed wording without placeholders, as is `showroom`.
   */
  readonly online: string;
  readonly showroom: string;
}

/**
 * Trimming lets the blocks be indented like the code around them, and the filter drops the empty
 * line that follows the opening backtick. Without it `plans` would make an extra entry with NaN
 * minutes.
 */
const lines = (text: string) =>
  text
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);

/** Each line has the usual length in minutes, the subject and, behind an arrow, the result. */
const plans = (text: string) =>
  lines(text).map((line): Plan => {
    // "15 Send {who} the care instructions → Sent." gives "15", "Send {who} the care instructions"
    // and "Sent.". The arrow needs a space on both sides, and with several arrows the last one
    // divides. A line that does not match raises no error: it becomes a plan with NaN minutes and
    // empty texts, so a typing mistake shows up only where the plan is used.
    const [, minutes, subject = "", result = ""] = /^(\d+) (.*) → (.*)$/.exec(line) ?? [];
    return { minutes: Number(minutes), subject, result };
  });

/** Everything for every place. Behind "=" stands the word by which its products are found. */
const wishes = (things: string, places: string) =>
  things.split(", ").flatMap((thing) => {
    // "Desks for=desk" gives the words "Desks for" and the product "desk"; a thing without "=",
    // such as "New furniture for", gets an empty product. Since ", " divides the list, neither a
    // thing nor a place may contain a comma followed by a space.
    const [words, product = ""] = thing.split("=");
    // All places of one thing come before the next thing: in English, indexes 0 to 24 are desks
    // and index 25 is "Standing desks for the training rooms". Adding a place therefore moves the
    // wishes of all later things.
    return places.split(", ").map((place): Wish => ({ name: `${words} ${place}`, product }));
  });

/**
 * Each word behind "=" occurs in a kind of product in products.ts, so renaming a kind there may
 * leave a wish without its product. Some words occur in several kinds: "desk" is also part of
 * "standing desk", "corner desk" and "desk lamp".
 */
const en: Phrases = {
  meeting: plans(`
    60 Site visit at {firm} → Measured both floors. The lift is too small for the long tables.
    45 Go through the floor plan with {who} → Two quiet rooms more, four desks fewer.
    60 Show {who} the new chairs → Liked the grey one. Wants to sit on it for a week.
    30 Agree on colours for {firm} → Sage for the canteen, oak everywhere else.
    90 Plan the move with {who} → They need storage for three weeks in between.
    45 Present the offer to {firm} → Asked for a second price without installation.
    60 Handover at {firm} → Signed. One drawer sticks, replacement ordered.
    30 Coffee with {who} → New office opens in the autumn.
    45 Quarterly review with {firm} → Happy with delivery times, not with invoices.
    60 Acoustic check at {firm} → Panels on the window side will do.`),
  call: plans(`
    15 Call {who} about the delivery date → Moved to Tuesday morning, before eight.
    15 Ask {who} how the trial chairs are doing → Wants to keep all six.
    20 Call {who} back about the invoice → It was sent to the old address.
    15 Check with {who} who signs → Finance signs above ten thousand.
    20 Introduce myself to {who} → Call again after the holidays.
    15 Follow up on the offer with {who} → Board decides on Thursday.
    30 Talk {who} through the warranty → Five years on frames, two on fabric.
    15 Confirm parking for the van with {who} → Rear gate, ring twice.`),
  task: plans(`
    60 Prepare the offer for {firm} → Sent with two alternatives.
    45 Draw the meeting rooms for {firm} → Three versions in the folder.
    30 Order fabric samples for {who} → On their way.
    90 Work out prices for "{deal}" → Eight per cent is the limit.
    30 Check stock for {firm} → Forty desks here, the rest by the end of the month.
    45 Write the installation plan for {firm} → Two days, four people.
    30 Update the forecast for "{deal}" → Raised to sixty per cent.`),
  email: plans(`
    15 Send {who} the care instructions → Sent.
    15 Answer {who} about spare castors → We have them in black only.
    15 Send the photos of the showroom to {who} → Sent, with the price list.
    15 Thank {who} for the recommendation → Done, with a card.`),
  deals: wishes(
    "Desks for=desk, Standing desks for=standing desk, Chairs for=chair, Tables for=table, Benches for=bench, Shelves for=shelf, Lockers for=locker, Cabinets for=cabinet, Lamps for=lamp, Sound panels for=panel, Partitions for=partition, Planters for=planter, New furniture for",
    "the training rooms, the reception, the canteen, the second floor, the quiet rooms, the library, the new wing, the design team, the waiting area, the archive, the staff room, the ground floor, the meeting rooms, the workshop, the open-plan office, the annexe, the sales team, the accounts office, the break room, the project rooms, the attic studio, the lobby, the front office, the back office, the new branch",
  ),
  aboutPeople: lines(`
    Prefers to be called in the morning.
    Decides together with finance. Send offers to both.
    Met at the spring fair. Collects old desk lamps.
    Works from home on Mondays and Fridays.
    Knows the building by heart: ask first, measure later.
    Answers messages faster than calls.
    On parental leave until the summer; the office manager stands in.`),
  aboutFirms: lines(`
    Pays within a week. Invoices by email only.
    Deliveries through the yard, not the front door.
    Growing quickly: expects forty more people next year.
    Wants everything repairable, and asks for proof.
    Two buildings, one budget.
    Long-standing customer. First order was a single armchair.`),
  online: "Video call",
  showroom: "Our showroom",
};

/**
 * The words behind "=" stay English, because the product names are English whatever the colleague
 * writes. The places are in the accusative that "für" asks for, so a new one needs its article in
 * that case: "den Empfang", not "der Empfang". Nine things and 15 places make 135 wishes.
 */
const de: Phrases = {
  meeting: plans(`
    60 Aufmaß bei {firm} → Beide Etagen vermessen. Der Aufzug ist zu klein für die langen Tische.
    45 Grundriss mit {who} durchgehen → Zwei Ruheräume mehr, vier Plätze weniger.
    60 Angebot bei {firm} vorstellen → Wünscht einen Preis ohne Montage.
    45 Stoffmuster mit {who} auswählen → Salbeigrün für die Kantine, sonst Eiche.
    60 Übergabe bei {firm} → Unterschrieben. Eine Schublade klemmt.
    30 Kaffee mit {who} → Im Herbst kommt ein zweiter Standort dazu.`),
  call: plans(`
    15 {who} wegen des Liefertermins anrufen → Dienstag früh, vor acht.
    15 Bei {who} wegen der Probestühle nachfragen → Möchte alle sechs behalten.
    20 {who} wegen der Rechnung zurückrufen → Sie ging an die alte Adresse.
    15 Mit {who} klären, wer unterschreibt → Ab zehntausend die Buchhaltung.`),
  task: plans(`
    60 Angebot für {firm} schreiben → Mit zwei Varianten verschickt.
    45 Besprechungsräume für {firm} zeichnen → Drei Entwürfe liegen im Ordner.
    30 Bestand für {firm} prüfen → Vierzig Tische da, der Rest zum Monatsende.
    60 „{deal}“ kalkulieren → Acht Prozent sind die Grenze.`),
  email: plans(`
    15 {who} die Pflegehinweise schicken → Verschickt.
    15 {who} wegen der Ersatzrollen antworten → Gibt es nur in Schwarz.`),
  deals: wishes(
    "Schreibtische für=desk, Stühle für=chair, Tische für=table, Regale für=shelf, Schränke für=cabinet, Leuchten für=lamp, Akustikpaneele für=panel, Trennwände für=partition, Neue Möbel für",
    "die Schulungsräume, den Empfang, die Kantine, den zweiten Stock, die Ruheräume, die Bibliothek, den Neubau, das Designteam, den Wartebereich, das Archiv, die Besprechungsräume, die Werkstatt, den Vertrieb, das Dachgeschoss, das Erdgeschoss",
  ),
  aboutPeople: lines(`
    Am besten vormittags anrufen.
    Entscheidet gemeinsam mit der Buchhaltung.
    Montags und freitags im Homeoffice.
    Kennt das Gebäude auswendig.`),
  aboutFirms: lines(`
    Zahlt innerhalb einer Woche. Rechnungen nur per E-Mail.
    Anlieferung über den Hof.
    Zwei Gebäude, ein Budget.`),
  online: "Videogespräch",
  showroom: "Unsere Ausstellung",
};

/**
 * Names stand behind a colon, in brackets or in quotation marks, so they fit in without a case
 * ending; a new line should keep to that. The places are in the genitive, as "для" requires. Eight
 * things and seven places make 56 wishes.
 */
const uk: Phrases = {
  meeting: plans(`
    60 Заміри в офісі: {firm} → Виміряли обидва поверхи. Ліфт замалий для довгих столів.
    45 Обговорити планування з клієнтом ({who}) → Ще дві тихі кімнати.
    60 Показати нові крісла: {firm} → Сподобалося сіре.
    30 Узгодити кольори: {firm} → Для їдальні обрали зелений.`),
  call: plans(`
    15 Дзвінок щодо дати доставки ({who}) → Перенесли на ранок вівторка.
    15 Дізнатися, як пробні крісла ({who}) → Хочуть залишити всі шість.
    20 Передзвонити щодо рахунка ({who}) → Рахунок пішов на стару адресу.`),
  task: plans(`
    60 Підготувати пропозицію: {firm} → Надіслано у двох варіантах.
    30 Перевірити залишки на складі: {firm} → Сорок столів є, решта до кінця місяця.
    60 Порахувати ціни: «{deal}» → Знижка не більше восьми відсотків.`),
  email: plans(`
    15 Надіслати фото шоуруму ({who}) → Надіслано разом із прайсом.`),
  deals: wishes(
    "Столи для=desk, Лави для=bench, Акустичні панелі для=panel, Крісла для=chair, Полиці для=shelf, Шафи для=cabinet, Лампи для=lamp, Нові меблі для",
    "навчальних кімнат, рецепції, їдальні, другого поверху, бібліотеки, нового корпусу, майстерні",
  ),
  aboutPeople: lines(`
    Краще дзвонити зранку.
    Рішення ухвалює разом із бухгалтерією.`),
  aboutFirms: lines(`
    Оплачує протягом тижня.
    Доставка через двір.`),
  online: "Відеодзвінок",
  showroom: "Наш шоурум",
};

/**
 * The preposition belongs to the place here, not to the thing, so the things end without a word
 * for "for". In "ל{who}" the prefix is joined to the placeholder, and no space may come between
 * them. An editor may show these lines from right to left, but in the text itself the minutes
 * still come first and the result last, which is what the pattern in `plans` expects.
 */
const he: Phrases = {
  meeting: plans(`
    60 מדידות אצל {firm} → נמדדו שתי הקומות. המעלית קטנה מדי לשולחנות הארוכים.
    45 לעבור על התוכנית עם {who} → עוד שני חדרים שקטים.
    60 הצגת הכיסאות החדשים ל{who} → האפור מצא חן.`),
  call: plans(`
    15 שיחה עם {who} על מועד האספקה → נדחה ליום שלישי בבוקר.
    15 לחזור ל{who} בעניין החשבונית → נשלחה לכתובת הישנה.`),
  task: plans(`
    60 הכנת הצעת מחיר עבור {firm} → נשלחה בשתי חלופות.
    30 בדיקת מלאי עבור {firm} → ארבעים שולחנות במלאי.`),
  email: plans(`
    15 לשלוח ל{who} תמונות מאולם התצוגה → נשלח.`),
  deals: wishes(
    "שולחנות=desk, כיסאות=chair, ארונות=cabinet, מנורות=lamp, ריהוט חדש",
    "לחדרי ההדרכה, לדלפק הקבלה, לקומה השנייה, לבניין החדש, לספרייה",
  ),
  aboutPeople: lines(`
    עדיף להתקשר בבוקר.`),
  aboutFirms: lines(`
    משלמים תוך שבוע.`),
  online: "שיחת וידאו",
  showroom: "אולם התצוגה שלנו",
};

/**
 * The keys are the same codes that `Colleague["writes"]` allows, so a colleague's language can
 * serve as the key. A language added there needs a set here too.
 */
export const phrases = { en, de, uk, he };
