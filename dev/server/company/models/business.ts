import { accountType, activityCategory, activityStatus, dealStage } from "../ids";
import { binary, bool, date, datetime, decimal, model, number, required, text, time, to } from "./describe";

const always = (value: string) => ({ defaultValue: value, defaultValueType: "Const" as const });
const now = (macro: string) => ({ defaultValue: macro, defaultValueType: "SystemValue" as const });
/** What a copy of a record must not share with it. */
const own = { isValueCloneable: false };

const owner = to("Contact", "Owner | Zuständig | אחראי | Відповідальний", now("CurrentUserContact"));
const notes = text("Notes | Notizen | הערות | Нотатки");

const place = {
  Country: to("Country", "Country | Land | מדינה | Країна"),
  City: to("City", "City | Ort | עיר | Місто"),
  PostalCode: text("Postcode | Postleitzahl | מיקוד | Поштовий індекс"),
  Address: text("Address | Straße | כתובת | Адреса"),
};

export const business = [
  model(
    "Account",
    "Account | Firma | לקוח | Контрагент",
    {
      Name: text("Name | Name | שם | Назва", required),
      Logo: to("SysImage", "Logo | Logo | לוגו | Логотип", own),
      Type: to("AccountType", "Type | Art | סוג | Тип", always(accountType.prospect)),
      Industry: to("Industry", "Industry | Branche | ענף | Галузь"),
      Parent: to("Account", "Parent company | Muttergesellschaft | חברת אם | Материнська компанія"),
      PrimaryContact: to("Contact", "Primary contact | Ansprechpartner | איש קשר ראשי | Основний контакт", own),
      Owner: owner,
      Phone: text("Phone | Telefon | טלפון | Телефон"),
      Email: text("Email | E-Mail | דוא״ל | Ел. пошта"),
      Web: text("Website | Website | אתר | Вебсайт"),
      ...place,
      Country: { ...place.Country, defaultValue: "DefaultCountry", defaultValueType: "Settings" },
      Latitude: decimal("Latitude | Breitengrad | קו רוחב | Широта"),
      Longitude: decimal("Longitude | Längengrad | קו אורך | Довгота"),
      AnnualRevenue: decimal("Annual revenue, £ | Jahresumsatz, £ | מחזור שנתי, £ | Річний дохід, £"),
      Employees: number("Employees | Beschäftigte | עובדים | Працівники"),
      OpensAt: time("Opens at | Öffnet um | נפתח בשעה | Відчиняється о"),
      ClosesAt: time("Closes at | Schließt um | נסגר בשעה | Зачиняється о"),
      Notes: notes,
    },
    { primaryImageColumnName: "Logo" },
  ),
  model(
    "Contact",
    "Contact | Kontakt | איש קשר | Контакт",
    {
      Name: text("Full name | Name | שם מלא | Повне ім'я", required),
      Photo: to("SysImage", "Photo | Foto | תמונה | Фото", own),
      Account: to("Account", "Account | Firma | לקוח | Контрагент"),
      JobTitle: text("Job title | Position | תפקיד | Посада"),
      Owner: owner,
      MobilePhone: text("Mobile phone | Mobiltelefon | טלפון נייד | Мобільний телефон", own),
      Phone: text("Business phone | Telefon geschäftlich | טלפון בעבודה | Робочий телефон"),
      Email: text("Email | E-Mail | דוא״ל | Ел. пошта", own),
      BirthDate: date("Date of birth | Geburtsdatum | תאריך לידה | Дата народження", own),
      ...place,
      Confirmed: bool("Details confirmed | Angaben bestätigt | הפרטים אומתו | Дані підтверджено", always("true")),
      Notes: notes,
    },
    { primaryImageColumnName: "Photo" },
  ),
  model(
    "ContactCommunication",
    "Contact option | Kontaktweg | דרך התקשרות | Засіб зв'язку",
    {
      Contact: to("Contact", "Contact | Kontakt | איש קשר | Контакт", { ...required, cascade: true }),
      CommunicationType: to("CommunicationType", "Type | Art | סוג | Тип", required),
      Number: text("Number or address | Nummer oder Adresse | מספר או כתובת | Номер або адреса", required),
    },
    { display: "Number" },
  ),
  model("ContactFile", "Attachment | Anlage | קובץ מצורף | Вкладення", {
    Name: text("File name | Dateiname | שם הקובץ | Назва файлу", required),
    Contact: to("Contact", "Contact | Kontakt | איש קשר | Контакт", { ...required, cascade: true }),
    Data: binary("File | Datei | קובץ | Файл"),
  }),
  model(
    "Activity",
    "Activity | Aktivität | פעילות | Активність",
    {
      Title: text("Subject | Betreff | נושא | Тема", required),
      StartDate: datetime("Start | Beginn | התחלה | Початок", { ...required, ...now("CurrentDateTime") }),
      DueDate: datetime("Due | Fällig | סיום | Завершення", required),
      Category: to("ActivityCategory", "Category | Kategorie | קטגוריה | Категорія", always(activityCategory.meeting)),
      Status: to("ActivityStatus", "Status | Status | מצב | Стан", always(activityStatus.planned)),
      Owner: owner,
      Contact: to("Contact", "Contact | Kontakt | איש קשר | Контакт"),
      Account: to("Account", "Account | Firma | לקוח | Контрагент"),
      Deal: to("Deal", "Deal | Verkaufschance | עסקה | Угода"),
      Location: text("Location | Ort | מיקום | Місце"),
      Notes: notes,
      Result: text("Result | Ergebnis | תוצאה | Результат", own),
    },
    { display: "Title" },
  ),
  model(
    "Deal",
    "Deal | Verkaufschance | עסקה | Угода",
    {
      Name: text("Name | Name | שם | Назва", required),
      Account: to("Account", "Account | Firma | לקוח | Контрагент"),
      Contact: to("Contact", "Contact | Kontakt | איש קשר | Контакт"),
      Stage: to("DealStage", "Stage | Phase | שלב | Стадія", always(dealStage.qualification)),
      Amount: decimal("Amount, £ | Betrag, £ | סכום, £ | Сума, £"),
      Probability: number("Probability, % | Wahrscheinlichkeit, % | הסתברות, % | Імовірність, %"),
      CloseDate: date("Closing date | Abschlussdatum | תאריך סגירה | Дата закриття"),
      Owner: owner,
      Notes: notes,
    },
    { useRecordDeactivation: true },
  ),
  model(
    "DealProduct",
    "Product in deal | Produkt der Verkaufschance | מוצר בעסקה | Продукт угоди",
    {
      Deal: to("Deal", "Deal | Verkaufschance | עסקה | Угода", { ...required, cascade: true }),
      Product: to("Product", "Product | Produkt | מוצר | Продукт", required),
      Quantity: number("Quantity | Menge | כמות | Кількість", always("1")),
      Price: decimal("Price, £ | Preis, £ | מחיר, £ | Ціна, £"),
      Amount: decimal("Amount, £ | Betrag, £ | סכום, £ | Сума, £"),
    },
    { display: undefined },
  ),
  model(
    "SalesTarget",
    "Sales target | Umsatzziel | יעד מכירות | План продажів",
    {
      Owner: to("Contact", "Who | Für | עבור | Для кого", required),
      Amount: decimal("Amount in a month, £ | Betrag im Monat, £ | סכום בחודש, £ | Сума за місяць, £", required),
    },
    { display: undefined },
  ),
  model("Product", "Product | Produkt | מוצר | Продукт", {
    Name: text("Name | Name | שם | Назва", required),
    Code: text("Code | Artikelnummer | מק״ט | Артикул", { isUnique: true, ...own }),
    Category: text("Category | Kategorie | קטגוריה | Категорія"),
    Price: decimal("Price, £ | Preis, £ | מחיר, £ | Ціна, £"),
    Unit: text("Unit | Einheit | יחידה | Одиниця"),
    InStock: number("In stock | Bestand | במלאי | На складі"),
    IsAvailable: bool("Available | Lieferbar | זמין | Доступний", always("true")),
    Description: text("Description | Beschreibung | תיאור | Опис"),
  }),
  model(
    "Order",
    "Order | Auftrag | הזמנה | Замовлення",
    {
      Number: text("Number | Nummer | מספר | Номер", { ...required, ...own }),
      Account: to("Account", "Account | Firma | לקוח | Контрагент"),
      Date: date("Date | Datum | תאריך | Дата"),
      Amount: decimal("Amount, £ | Betrag, £ | סכום, £ | Сума, £"),
      Replaces: to("Order", "Replaces order | Ersetzt Auftrag | מחליף הזמנה | Замінює замовлення"),
      SignedCopy: binary("Signed copy | Unterschriebenes Exemplar | עותק חתום | Підписаний примірник"),
    },
    { display: "Number" },
  ),
  model(
    "Visit",
    "Visit | Besuch | ביקור | Візит",
    {
      Title: text("Purpose | Anlass | מטרה | Мета", required),
      Account: to("Account", "Account | Firma | לקוח | Контрагент"),
      StartDate: datetime("Arrival | Ankunft | הגעה | Прибуття"),
      Latitude: decimal("Latitude | Breitengrad | קו רוחב | Широта"),
      Longitude: decimal("Longitude | Längengrad | קו אורך | Довгота"),
      Report: text("Report | Bericht | דוח | Звіт"),
    },
    { display: "Title" },
  ),
  model("ActivityStatus", "Activity status | Aktivitätsstatus | מצב פעילות | Стан активності", {
    Name: text("Name | Name | שם | Назва", required),
    IsFinal: bool("Ends the activity | Beendet die Aktivität | מסיים את הפעילות | Завершує активність"),
  }),
  model("ActivityCategory", "Activity category | Aktivitätskategorie | קטגוריית פעילות | Категорія активності", {
    Name: text("Name | Name | שם | Назва", required),
  }),
  model("AccountType", "Account type | Firmenart | סוג לקוח | Тип контрагента", {
    Name: text("Name | Name | שם | Назва", required),
  }),
  model("Industry", "Industry | Branche | ענף | Галузь", {
    Name: text("Name | Name | שם | Назва", required),
  }),
  model("DealStage", "Deal stage | Verkaufsphase | שלב עסקה | Стадія угоди", {
    Name: text("Name | Name | שם | Назва", required),
    Position: number("Position | Reihenfolge | סדר | Порядок"),
    Probability: number("Probability, % | Wahrscheinlichkeit, % | הסתברות, % | Імовірність, %"),
    IsFinal: bool("Closes the deal | Schließt die Verkaufschance ab | סוגר את העסקה | Закриває угоду"),
  }),
  model("CommunicationType", "Contact option type | Art des Kontaktwegs | סוג דרך התקשרות | Тип засобу зв'язку", {
    Name: text("Name | Name | שם | Назва", required),
  }),
  model("Country", "Country | Land | מדינה | Країна", {
    Name: text("Name | Name | שם | Назва", required),
    Code: text("Code | Kürzel | קוד | Код"),
  }),
  model("City", "City | Ort | עיר | Місто", {
    Name: text("Name | Name | שם | Назва", required),
    Country: to("Country", "Country | Land | מדינה | Країна", required),
  }),
];
