import { publishConstants } from "#core/vocabulary/constants";

/** Services of the server, behind its address and the workspace. */
export const servicePaths = {
  EntityDataServiceUrl: "ServiceModel/EntityDataService.svc/",
  /** The image of a record: places for the model and its column; the record's id follows. */
  DataServiceImageUrlTpl: "img/entity/hash/{0}/{1}/",
  DataServiceSysImageUrl: "img/entity/hash/SysImage/Data/",
  MobileCodeServiceUrl: "Mobile/Services/MobileCodeService.ashx",
  MobileDataServiceUrl: "Mobile/Services/MobileDataService.ashx",
  AuthServiceUrl: "ServiceModel/AuthService.svc/",
  CertificateAuthServiceUrl: "ServiceModel/CertificateAuthService.svc/",
  ProfileServiceUrl: "Services/ProfileService.asmx/",
  MsgUtilServiceUrl: "ServiceModel/MsgUtilService.svc/",
  MainMenuServiceUrl: "rest/MainMenuService/",
} as const;

/** The files of the entry pages, beside one another. */
export const entryPages = {
  MobileMainPageUrl: "MobileMainPage.html",
  LoginPageUrl: "LoginPage.html",
} as const;

publishConstants({ ...servicePaths, ...entryPages });
