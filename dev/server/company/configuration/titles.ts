/*
 * Gathers the wording of sections, pages, fields and charts and turns it into captions under the
 * same keys. An entry is one string that holds the English, German, Hebrew and Ukrainian wording
 * in this order, parted by bars, so a new text needs all four in their places. Other code knows a
 * text by its key alone, as in setTitle("Visit", "VisitSectionTitle"). Titles that name a unit
 * have to agree with the code that counts: the sales dashboard divides its sums by 1000, so 48,600
 * is drawn as 49 under a title that says £ thousand.
 */
import { captions, type Words } from "../models/describe";

/** Texts that manifest and modules look up by key. */
const texts: Readonly<Record<string, Words>> = {
  ContactSectionTitle: "Contacts | Kontakte | אנשי קשר | Контакти",
  AccountSectionTitle: "Accounts | Firmen | לקוחות | Контрагенти",
  ActivitySectionTitle: "Activities | Aktivitäten | פעילויות | Активності",
  DealSectionTitle: "Deals | Verkaufschancen | עסקאות | Угоди",
  ProductSectionTitle: "Products | Produkte | מוצרים | Продукти",
  VisitSectionTitle: "Visits | Besuche | ביקורים | Візити",
  ScheduleSectionTitle: "Schedule | Kalender | יומן | Розклад",

  ContactPageTitle: "Contact | Kontakt | איש קשר | Контакт",
  NewContactPageTitle: "New contact | Neuer Kontakt | איש קשר חדש | Новий контакт",
  ContactNamePlaceholder: "First and last name | Vor- und Nachname | שם פרטי ושם משפחה | Ім'я та прізвище",
  ContactOptionsTitle: "Contact options | Kontaktwege | דרכי התקשרות | Засоби зв'язку",
  AddNumberTitle:
    "Add number or address | Nummer oder Adresse hinzufügen | הוספת מספר או כתובת | Додати номер або адресу",
  ContactOptionPlaceholder: "Choose a type | Art auswählen | בחירת סוג | Виберіть тип",
  // Phones look for it when they offer a column named "Phone".
  "Sys.Action.Phone": "Business phone | Telefon geschäftlich | טלפון בעבודה | Робочий телефон",
  ContactNumberPlaceholder: "Number or address | Nummer oder Adresse | מספר או כתובת | Номер або адреса",
  AccountFilterTitle: "Account | Firma | לקוח | Контрагент",
  ShowAccountTitle: "Show the account | Firma anzeigen | הצגת הלקוח | Показати контрагента",
  FilesTitle: "Attachments | Anlagen | קבצים מצורפים | Вкладення",
  EmailRuleMessage:
    "This is no email address | Das ist keine E-Mail-Adresse | זו אינה כתובת דוא״ל | Це не адреса ел. пошти",

  AccountPageTitle: "Account | Firma | לקוח | Контрагент",
  NewAccountPageTitle: "New account | Neue Firma | לקוח חדש | Новий контрагент",
  AccountNamePlaceholder: "Account name | Name der Firma | שם הלקוח | Назва контрагента",
  AccountSearchPlaceholder:
    "Name, city or contact | Name, Ort oder Ansprechpartner | שם, עיר או איש קשר | Назва, місто або контакт",
  AccountTypeFilterTitle: "Type | Art | סוג | Тип",
  OpenActivitiesTitle: "Open activities | Offene Aktivitäten | פעילויות פתוחות | Відкриті активності",
  AddressTitle: "Address | Adresse | כתובת | Адреса",
  BusinessTitle: "Business | Unternehmen | עסק | Підприємство",
  MoreTitle: "More | Weiteres | עוד | Додатково",

  ActivityListTitle: "List | Liste | רשימה | Список",
  ActivityPageTitle: "Activity | Aktivität | פעילות | Активність",
  NewActivityPageTitle: "New activity | Neue Aktivität | פעילות חדשה | Нова активність",
  ActivityTitlePlaceholder: "Subject | Betreff | נושא | Тема",
  ActivityResultPlaceholder: "Result | Ergebnis | תוצאה | Результат",
  ActivityStatusLabel: "Status | Status | מצב | Стан",
  AboutTitle: "About | Worum es geht | בנושא | Стосується",
  ResultTitle: "Result | Ergebnis | תוצאה | Результат",

  DealPageTitle: "Deal | Verkaufschance | עסקה | Угода",
  NewDealPageTitle: "New deal | Neue Verkaufschance | עסקה חדשה | Нова угода",
  DealNamePlaceholder: "Deal name | Name der Verkaufschance | שם העסקה | Назва угоди",
  StageFilterTitle: "Stage | Phase | שלב | Стадія",
  ProductPlaceholder: "Product | Produkt | מוצר | Продукт",
  PriceLabel: "Price, £ | Preis, £ | מחיר, £ | Ціна, £",
  AmountLabel: "Amount, £ | Betrag, £ | סכום, £ | Сума, £",

  TargetReachedTitle: "Target reached, % | Ziel erreicht, % | עמידה ביעד, % | Виконання плану, %",
  WonEachMonthTitle:
    "Won each month, £ thousand | Gewonnen je Monat, Tausend £ | זכיות בחודש, אלפי £ | Виграно за місяць, тис. £",
  OpenByStageTitle: "Open deals by stage | Offene nach Phase | עסקאות פתוחות לפי שלב | Відкриті угоди за стадіями",
  ForecastTitle: "Forecast, £ thousand | Prognose, Tausend £ | תחזית, אלפי £ | Прогноз, тис. £",
  BestCustomersTitle:
    "Best customers, £ thousand | Beste Kunden, Tausend £ | הלקוחות הטובים, אלפי £ | Найкращі клієнти, тис. £",
  WonByIndustryTitle:
    "Won by industry, £ thousand | Gewonnen nach Branche, Tausend £ | זכיות לפי ענף, אלפי £ | Виграно за галузями, тис. £",
  NewAndWonTitle: "Deals begun and won | Begonnen und gewonnen | עסקאות חדשות וזכיות | Нові та виграні угоди",
  LargestDealsTitle:
    "Largest deal won, £ thousand | Größter Abschluss, Tausend £ | העסקה הגדולה, אלפי £ | Найбільша угода, тис. £",
  DealCarouselTitle: "Next decisions | Nächste Entscheidungen | ההחלטות הבאות | Найближчі рішення",
  ShowDealTitle: "Show the deal | Verkaufschance anzeigen | הצגת העסקה | Показати угоду",
  AccountMapTitle: "Accounts on the map | Firmen auf der Karte | לקוחות על המפה | Контрагенти на карті",
  RouteTownPlaceholder: "Route through a town | Route durch einen Ort | מסלול בעיר | Маршрут містом",
  WonLabel: "Won | Gewonnen | זכיות | Виграно",
  NewLabel: "Begun | Begonnen | חדשות | Нові",
  TargetLabel: "Target | Ziel | יעד | План",
  LikelyLabel: "Likely | Wahrscheinlich | סביר | Імовірно",
  PossibleLabel: "Possible | Möglich | אפשרי | Можливо",

  StockTitle: "Stock | Lager | מלאי | Склад",
  ProductDealsTitle: "Asked for in deals | In Verkaufschancen | בעסקאות | В угодах",
  ProductVariantTitle: "Make a variant | Variante anlegen | יצירת גרסה | Створити варіант",
};

/**
 * Keys pass through untouched and only the values change: WonLabel stays WonLabel, while its
 * string of four wordings is replaced by what captions makes of it. This happens once, when the
 * module is loaded. Both the table and the result are typed with plain string keys, so the
 * compiler doesn't notice when a key is renamed here and not where it is read; search the modules
 * for the old key before changing one. A key with dots, such as Sys.Action.Phone, is still a
 * single flat key and doesn't lead into a nested object.
 */
export const titles = Object.fromEntries(Object.entries(texts).map(([key, words]) => [key, captions(words)]));
