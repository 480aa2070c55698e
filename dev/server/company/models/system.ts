import { binary, bool, guid, image, model, number, required, text, to } from "./describe";

/** What the server and its clients need to work: users, pictures, settings, switches, and records of what happened. */
export const system = [
  model("SysImage", "Picture | Bild | תמונה | Зображення", {
    Name: text("Name | Name | שם | Назва"),
    Data: image("Picture | Bild | תמונה | Зображення"),
  }),
  model("SysAdminUnit", "User or role | Benutzer oder Rolle | משתמש או תפקיד | Користувач або роль", {
    Name: text("Name | Name | שם | Назва", required),
    Contact: to("Contact", "Contact | Kontakt | איש קשר | Контакт"),
    Account: to("Account", "Account | Firma | לקוח | Контрагент"),
    SysAdminUnitTypeValue: number("Type | Art | סוג | Тип", required),
    Active: bool("Active | Aktiv | פעיל | Активний"),
  }),
  model("SysUserInRole", "Role of a user | Rolle eines Benutzers | תפקיד של משתמש | Роль користувача", {
    SysUser: to("SysAdminUnit", undefined, { ...required, cascade: true }),
    SysRole: to("SysAdminUnit", undefined, { ...required, cascade: true }),
  }),
  model("SysMobileWorkplace", "Workplace | Arbeitsplatz | סביבת עבודה | Робоче місце", {
    Name: text("Name | Name | שם | Назва", required),
    Code: text("Code | Code | קוד | Код", required),
  }),
  model("SysSettings", "System setting | Systemeinstellung | הגדרת מערכת | Системне налаштування", {
    Code: text("Code | Code | קוד | Код", { ...required, isUnique: true }),
    Name: text("Name | Name | שם | Назва"),
  }),
  model("SysSettingsValue", "Value of a setting | Wert einer Einstellung | ערך הגדרה | Значення налаштування", {
    SysSettings: to("SysSettings", undefined, { ...required, cascade: true }),
    SysAdminUnit: to("SysAdminUnit"),
    TextValue: text(),
    IntegerValue: number(),
    BooleanValue: bool(),
    GuidValue: guid(),
  }),
  model("Feature", "Feature | Funktion | תכונה | Функція", {
    Name: text("Name | Name | שם | Назва"),
    Code: text("Code | Code | קוד | Код", { ...required, isUnique: true }),
  }),
  model("AdminUnitFeatureState", "State of a feature | Funktionsstatus | מצב תכונה | Стан функції", {
    Feature: to("Feature", undefined, { ...required, cascade: true }),
    SysAdminUnit: to("SysAdminUnit", undefined, { ...required, cascade: true }),
    FeatureState: number(),
  }),
  model("PushNotificationService", "Push service | Push-Dienst | שירות התראות | Служба сповіщень", {
    Name: text("Name | Name | שם | Назва", required),
    Settings: text(),
    ClassName: text(),
    Enabled: bool(),
  }),
  model(
    "PushNotificationToken",
    "Push token | Push-Token | אסימון התראות | Токен сповіщень",
    { Token: text(undefined, required), Service: to("PushNotificationService"), SysAdminUnit: to("SysAdminUnit") },
    { display: "Token" },
  ),
  model("DuplicatesHistory", "Merged record | Zusammengeführter Datensatz | רשומה שמוזגה | Об'єднаний запис", {
    OldRecordId: text(),
    NewRecordId: text(),
    SchemaTableName: text(),
  }),
  model(
    "MobileData",
    "Mobile data | Mobile Daten | נתונים ניידים | Мобільні дані",
    { Key: text(), Data: binary() },
    {
      display: "Key",
    },
  ),
  model("Folder", "Folder | Ordner | תיקייה | Папка", {
    Name: text("Name | Name | שם | Назва", required),
    ModelName: text(undefined, required),
    FolderType: number(undefined, required),
    Parent: to("Folder", undefined, { cascade: true }),
    Filter: text(),
  }),
];
