/** What people, streets and firms are called. A name in other letters says after "=" how it is written in addresses. */
export interface Language {
  /**
   * Drawn from when a person's looks are "woman", each entry with the same chance, so an entry
   * listed twice would come up twice as often. The length of the list counts in the draw: 0.55
   * picks place 5 of ten names but place 6 of eleven. Adding a name therefore changes people who
   * are already there under the same seed. Together with the families it also limits how many
   * names are possible: Hebrew and Portuguese have 8 by 12, which makes 96, and beyond that the
   * makers of contacts can only repeat.
   */
  readonly women: readonly string[];
  /**
   * Drawn from when a person's looks are "man". In Ukrainian and Hebrew an entry has two halves:
   * "Андрій=andrii" is shown as Андрій and written as andrii. The second half can't be left out
   * there, because `written` removes whatever is not a Latin letter, a digit, a space or a hyphen,
   * and nothing of the name would remain for the mail address. Names in Latin letters need no
   * second half, even with accents: "Étienne" becomes etienne by itself.
   */
  readonly men: readonly string[];
  /**
   * Shared by women and men, so a language whose family names change their ending with the person
   * needs names that stay the same for both. An entry may consist of several words, since only
   * commas separate entries: "van den Akker" is shown like that and becomes van-den-akker in a
   * mail address, and "Almeida Prado" becomes almeida-prado. The capital of the first word is kept
   * as it stands here, because `shown` changes nothing but the part from "=" on.
   */
  readonly families: readonly string[];
  /** From the head of a firm downwards; the same place is the same work in every language. */
  readonly jobs: readonly string[];
  /**
   * Each entry brings its own word for street, square or quay, as the address pattern adds only
   * the house and its punctuation. "Mill Street" in "# %" reads 12 Mill Street, "Lindenallee" in
   * "% #" reads Lindenallee 12, and "Calle Mayor" in "%, #" reads Calle Mayor, 12. French entries
   * begin with a small letter because the number goes before them. The names belong to a language
   * and not to a city, so Hamburg and Wien share the same streets.
   */
  readonly streets: readonly string[];
  /** "%" stands for the street, "#" for the house. */
  readonly address: string;
  /** What firms call themselves, to be put where their trade has a "%". */
  readonly firms: readonly string[];
  /** One entry for each industry. */
  readonly trades: readonly string[];
}

/**
 * Splits at commas and nowhere else, so no entry can contain one; this is why the address pattern,
 * which may be "%, #", is a plain string and doesn't go through here. Spaces inside an entry stay,
 * those around it go. The "=" of a name and the "/" between two trades are also left in place for
 * whoever reads the entry. Empty entries are not dropped: a comma too many at the end would add an
 * empty name that can be drawn like the others.
 */
const list = (names: string) => names.split(",").map((name) => name.trim());

/**
 * With `satisfies`, each language is checked against the interface while its key remains known to
 * the compiler; a declared type of Record<string, Language> would turn LanguageName into any
 * string. The compiler doesn't check lengths and order, and these matter: each language has ten
 * jobs and ten trades, and the same place has the same meaning in each. Place 0 of the jobs is the
 * head of the firm, which makeStaff relies on. A trade holds two variants divided by "/", such as
 * "% Clinics/% Dental Care". The keys are codes of languages, so "uk" is Ukrainian.
 */
export const languages = {
  en: {
    women: list(
      "Abigail,Ada,Agnes,Aisha,Alana,Alice,Alison,Amara,Amelia,Anita,Anna,Audrey,Ayesha,Beatrice,Bella,Bridget,Bryony,Carys,Charlotte,Chloe,Clara,Cordelia,Daisy,Delia,Diana,Dinah,Edith,Eleanor,Elspeth,Emily,Esther,Eve,Fiona,Florence,Frances,Freya,Gemma,Georgina,Grace,Harriet,Hazel,Helen,Holly,Imogen,Iris,Isla,Ivy,Jasmine,Joanna,Josephine,Judith,Kavita,Kirsty,Laura,Leila,Lucy,Mabel,Margot,Martha,Maya,Meera,Megan,Miriam,Molly,Naomi,Nell,Nora,Olivia,Orla,Paige,Penelope,Philippa,Poppy,Priya,Rachel,Rosalind,Ruby,Ruth,Sadie,Saoirse,Sasha,Selina,Sophie,Stella,Sybil,Tamsin,Tessa,Thea,Uma,Verity,Victoria,Willa,Winnie,Yasmin,Zadie,Zoe",
    ),
    men: list(
      "Aaron,Abel,Adeyemi,Adrian,Aidan,Alfie,Alistair,Amir,Angus,Archie,Arjun,Arthur,Asher,Barnaby,Benedict,Blake,Bram,Caleb,Callum,Caspar,Chidi,Conrad,Cormac,Damian,Daniel,Declan,Dominic,Douglas,Edmund,Elliot,Emeka,Ewan,Felix,Fergus,Finn,Frank,Gareth,George,Gilbert,Graham,Hamish,Harvey,Hector,Henry,Hugh,Ibrahim,Isaac,Ivan,Jasper,Joel,Jonah,Joshua,Kelvin,Kieran,Lachlan,Leon,Lewis,Linus,Malik,Marcus,Martin,Matthew,Miles,Nathan,Neil,Noah,Omar,Oscar,Owen,Patrick,Percy,Quentin,Rafe,Ravi,Reuben,Robin,Rory,Rupert,Samir,Samuel,Sidney,Silas,Simon,Tariq,Theo,Tobias,Tristan,Vikram,Vincent,Walter,Wesley,Wilfred,Xavier,Yusuf,Zachary",
    ),
    families: list(
      "Abara,Ainsworth,Ashdown,Barrowman,Beckett,Bellweather,Birtles,Blakeney,Bose,Brannigan,Carrow,Chaudhry,Coldwell,Cotterill,Dacre,Delaney,Draycott,Eastwick,Fairbairn,Farrelly,Fenwright,Gallowey,Garside,Hallam,Haverley,Hollis,Inglewood,Iqbal,Jessop,Kavanagh,Kershaw,Lanyon,Larkin,Lockhart,Madaki,Marlowe,Merrick,Nakamura,Norwell,Oakden,Okoro,Pemberley,Penrose,Quigley,Radcombe,Rafferty,Redfern,Sefton,Shawcross,Siddiqui,Stanmore,Tattersall,Thackeray,Thornbury,Underhill,Vance,Wetherby,Whitlock,Winslade,Yardley",
    ),
    jobs: list(
      "Managing director,Head of purchasing,Facilities manager,Office manager,Accountant,Project manager,HR manager,Assistant to the director,IT manager,Buyer",
    ),
    streets: list(
      "Foundry Lane,Mill Street,Orchard Road,Station Approach,Tanner's Row,Victoria Parade,Kiln Yard,Chapel Street,Harbour Walk,Lime Avenue,Northgate,Weaver's Court",
    ),
    address: "# %",
    firms: list(
      "Harrowmere,Thistlewick,Brackenford,Owlsworth,Larkhampton,Copperbeck,Fernihough,Saltmarket,Wrenbury,Quillstone,Tidewater & Moss,Ashcombe Vale,Highmoor,Pebblewick,Foxholme,Marlstone,Juniper Row,Kestrelbank,Netherwood,Bellamine,Stonecrop,Windrush Lane,Oatfield,Ravensby,Silverlea,Millbrace,Tarnwell,Heronsgate,Appleforth,Gorsefield,Cinderhill,Elmsworthy,Blue Lantern,Redcastle Quay,Willowmarsh,Hazelrigg,Moorcroft & Pell,Sandholme,Driftwood Bay,Larchmont Ridge,Cedar Fork,Prairie Wren,Lakehollow,Maplestead,Granite Notch,Birchwater,Killowen,Ballyfern,Glenarrow,Carrickmoy",
    ),
    trades: list(
      "% Clinics/% Dental Care,% College/% Learning,% Hotels/The % Inn,% Solicitors/% Advisory,% Engineering/% Instruments,% Stores/% Home,% Freight/% Couriers,% Software/% Digital,% Theatre/% Museum,% Architects/% Builders",
    ),
  },
  de: {
    women: list(
      "Adelheid,Alma,Amelie,Anja,Annika,Antonia,Ayse,Birgit,Carla,Carolin,Christa,Clara,Dagmar,Elif,Elisabeth,Emma,Eva-Maria,Franziska,Frauke,Frieda,Gesine,Greta,Gudrun,Hannah,Heike,Henriette,Ida,Ines,Jana,Johanna,Judith,Karla,Katharina,Leni,Lena,Liselotte,Lotte,Marlene,Merle,Miriam,Nadja,Nele,Paula,Renate,Ronja,Sabine,Silke,Svenja,Theresa,Ulrike,Veronika,Wiebke",
    ),
    men: list(
      "Achim,Albrecht,Alexander,Anton,Arne,August,Bastian,Benno,Bernd,Carsten,Cem,Clemens,Detlef,Dieter,Emil,Enno,Fabian,Felix,Florian,Georg,Gregor,Hannes,Henning,Holger,Ingo,Jakob,Jan,Johann,Jonas,Kai,Kilian,Konrad,Lars,Leopold,Ludwig,Malte,Matthias,Mehmet,Moritz,Norbert,Oskar,Philipp,Rainer,Ruben,Sebastian,Stefan,Theodor,Tim,Udo,Valentin,Volker,Wolfgang",
    ),
    families: list(
      "Achterberg,Altmann,Bergmüller,Birkholz,Brandstetter,Dörfler,Eichinger,Falkner,Feldhaus,Grünewald,Hagedorn,Hellwig,Jäger,Kaltenbach,Kirchhoff,Köhler,Lindner,Löwe,Mertens,Morgenroth,Niehaus,Öztürk,Petersen,Reinhardt,Rosenthal,Sauerbier,Schönfeld,Steinbach,Tannert,Uhlig,Vossberg,Weißgerber,Yilmaz,Ziegler",
    ),
    jobs: list(
      "Geschäftsführung,Einkaufsleitung,Gebäudemanagement,Büroleitung,Buchhaltung,Projektleitung,Personalleitung,Assistenz der Geschäftsführung,IT-Leitung,Einkauf",
    ),
    streets: list(
      "Lindenallee,Am Speicher,Gerberstraße,Mühlenweg,Bahnhofstraße,Ahornring,Alte Gärtnerei,Kirchplatz,Werkstraße,Rosengasse,Uferpromenade,Schulstraße",
    ),
    address: "% #",
    firms: list(
      "Nordhang,Falkenried,Silbertanne,Mühlgrund,Hellweiler,Sternbrück,Lohwald,Kranichsee,Birkenthal,Wellenkamp,Ostermoor,Rabenfels,Sonnwies,Grünhafen,Tannlicht,Weißdorn,Auenblick,Drosselhof,Elsterwerk,Quellheim,Steinlinde,Hafermann,Morgenufer,Haselbach & Söhne,Bernau-Kröger,Zwillingsberg,Schlehengrund,Windfeder,Kupferhain,Seerose",
    ),
    trades: list(
      "Praxisklinik %/Zahnzentrum %,Akademie %/Privatschule %,Hotel %/Gasthof %,Kanzlei %/% Beratung GmbH,% Maschinenbau GmbH/% Messtechnik,Möbelhaus %/% Feinkost,Spedition %/% Logistik GmbH,% Software GmbH/% Systeme,Stadttheater %/Museum %,% Architekten/Hochbau %",
    ),
  },
  fr: {
    women: list("Agathe,Amina,Camille,Clémence,Élodie,Inès,Juliette,Léa,Manon,Noémie,Pauline,Solène"),
    men: list("Adrien,Bastien,Clément,Étienne,Gaspard,Hugo,Karim,Loïc,Mathis,Olivier,Rémi,Thibault"),
    families: list(
      "Aubertin,Beaulac,Carpentier,Delcourt,Fontanel,Garrigue,Haddadi,Jourdain,Lemoine,Marchand,Noiret,Pelissier,Quentin,Roussel,Sauvage,Vasseur",
    ),
    jobs: list(
      "Direction générale,Responsable des achats,Services généraux,Responsable administrative,Comptabilité,Responsable de projet,Ressources humaines,Assistance de direction,Responsable informatique,Achats",
    ),
    streets: list(
      "rue des Tilleuls,avenue du Port,place du Marché,quai des Tanneurs,boulevard Carnot,impasse du Moulin",
    ),
    address: "# %",
    firms: list(
      "Clairbois,Montrivel,Valserine,Grandpré,Belleroche,Saint-Aubray,Fontclaire,Aigrevent,Courtebelle,Le Figuier,Hautelande,Rivesable,Boisjoly,Merlange,Pierrefleur,Vertencre,Trois Moulins,Lavandière",
    ),
    trades: list(
      "Clinique %/Cabinet dentaire %,Institut %/École %,Hôtel %/Auberge %,Cabinet %/% Conseil,Ateliers %/% Mécanique,Maison %/Épicerie %,Transports %/% Fret,% Numérique/% Logiciels,Théâtre %/Musée %,% Architectes/Bâtiments %",
    ),
  },
  es: {
    women: list("Adriana,Blanca,Carmen,Elena,Inés,Lorena,Lucía,Marta,Noelia,Pilar,Rocío,Ximena"),
    men: list("Álvaro,Bruno,Diego,Emilio,Gonzalo,Ignacio,Javier,Marcos,Nicolás,Pablo,Raúl,Sergio"),
    families: list(
      "Aldana,Barrios,Cañizares,Domínguez,Escudero,Fuentes,Gallardo,Herrera,Ibáñez,Lozano,Montero,Núñez,Peñalver,Quiroga,Salvatierra,Zamora",
    ),
    jobs: list(
      "Gerente,Responsable de compras,Responsable de instalaciones,Responsable de oficina,Contable,Responsable de proyectos,Responsable de personal,Asistente de gerencia,Responsable de informática,Compras",
    ),
    streets: list(
      "Calle del Olmo,Avenida del Puerto,Plaza de la Fuente,Calle Mayor,Paseo de los Almendros,Ronda Norte",
    ),
    address: "%, #",
    firms: list(
      "Valdemora,Peñaclara,Tres Olivos,Río Manso,Altosol,Monteluna,Cerro Azul,Sierralba,Puerto Viejo,La Encina,Ventisca,Marisma,Casa Tejada,Llano Verde,Aguasnuevas,Santa Odila",
    ),
    trades: list(
      "Clínica %/Clínica dental %,Academia %/Colegio %,Hotel %/Posada %,Bufete %/% Asesores,Talleres %/% Maquinaria,Almacenes %/Mercado %,Transportes %/% Logística,% Software/% Digital,Teatro %/Museo %,% Arquitectos/Construcciones %",
    ),
  },
  it: {
    women: list("Alessia,Beatrice,Chiara,Elisa,Federica,Ginevra,Ilaria,Letizia,Martina,Ottavia,Serena,Viola"),
    men: list("Alberto,Cesare,Dario,Edoardo,Fabio,Giacomo,Leonardo,Matteo,Pietro,Riccardo,Stefano,Tommaso"),
    families: list(
      "Albanese,Bonfanti,Carraro,De Santis,Esposti,Fontana,Gallinari,Lombardi,Marchesi,Negrini,Ottaviani,Pellegrino,Quaranta,Rinaldi,Sartori,Valenti",
    ),
    jobs: list(
      "Direzione generale,Responsabile acquisti,Servizi generali,Responsabile d'ufficio,Contabilità,Responsabile progetti,Risorse umane,Assistente di direzione,Responsabile IT,Ufficio acquisti",
    ),
    streets: list("Via dei Tigli,Corso del Porto,Piazza del Mercato,Via Vecchia Filanda,Viale dei Pini,Vicolo Stretto"),
    address: "%, #",
    firms: list(
      "Montesole,Acquaviola,Pratolungo,Valfiorita,Torrechiara,Borgoalto,Melograno,Pietrabianca,Rocca Serena,Fiumelento,Tre Cipressi,Ombralonga,Casalora,Ventoro,Sant'Erminia,Lungolago",
    ),
    trades: list(
      "Clinica %/Studio dentistico %,Istituto %/Accademia %,Albergo %/Locanda %,Studio legale %/% Consulenza,Officine %/% Meccanica,Empori %/Bottega %,Trasporti %/% Logistica,% Software/% Digitale,Teatro %/Museo %,% Architetti/Costruzioni %",
    ),
  },
  nl: {
    women: list("Anouk,Eline,Femke,Hanneke,Iris,Jolien,Lotte,Maaike,Nienke,Roos,Samira,Wilma"),
    men: list("Bram,Daan,Floris,Gijs,Jeroen,Joost,Maarten,Pieter,Rik,Sander,Teun,Youssef"),
    families: list(
      "van den Akker,Bakhuizen,de Bruin,Claessens,van Dalen,Hofstra,Kamphuis,Kuipers,van Leeuwen,Molenaar,Postma,Rietveld,Schouten,Terpstra,Verhoeven,Wagenaar",
    ),
    jobs: list(
      "Directeur,Hoofd inkoop,Facilitair manager,Officemanager,Boekhouding,Projectleider,HR-manager,Directiesecretariaat,IT-manager,Inkoper",
    ),
    streets: list("Lindelaan,Molenstraat,Havenkade,Kerkplein,Oude Gracht,Wilgenweg"),
    address: "% #",
    firms: list(
      "Zeldenrijk,Waterlelie,Lage Duin,Zonnehoek,De Kievit,Rietkant,Hoogeweide,Zilvermeeuw,Oosterpoel,Blauwe Brug,Wilgenhof,Polderwind,Grutterij,Korenaar,Stille Kade",
    ),
    trades: list(
      "Kliniek %/Tandartsen %,% Academie/Lyceum %,Hotel %/Herberg %,% Advocaten/% Advies,% Machinebouw/% Techniek,Warenhuis %/% Wonen,% Transport/% Logistiek,% Software/% Digitaal,Theater %/Museum %,% Architecten/Bouwbedrijf %",
    ),
  },
  sv: {
    women: list("Astrid,Ebba,Elsa,Frida,Hedvig,Ingrid,Linnea,Maja,Saga,Tuva"),
    men: list("Anders,Axel,Elias,Gustav,Henrik,Jonatan,Magnus,Nils,Sixten,Viktor"),
    families: list(
      "Almqvist,Bergdahl,Dahlström,Ekblom,Forsgren,Hagström,Lindroth,Norling,Sandelin,Sjöholm,Wikander,Åkerlund",
    ),
    jobs: list(
      "Vd,Inköpschef,Fastighetschef,Kontorschef,Ekonom,Projektledare,Personalchef,Ledningsassistent,IT-chef,Inköpare",
    ),
    streets: list("Björkgatan,Hamngatan,Kvarnvägen,Norra Torget,Skolgatan,Ängsvägen"),
    address: "% #",
    firms: list(
      "Björkdalen,Granskär,Norrvik,Älvsund,Tallmon,Lärkängen,Stenhamra Kvarn,Vinterljus,Rönnbacka,Sjöglimt,Fågelö",
    ),
    trades: list(
      "%kliniken/% Tandvård,% Skola/% Akademi,Hotell %/% Värdshus,Advokatfirman %/% Rådgivning,% Mekaniska/% Verkstad,% Möbler/% Livs,% Åkeri/% Logistik,% Data/% Digital,% Teater/% Museum,% Arkitekter/% Bygg",
    ),
  },
  pl: {
    women: list("Agnieszka,Alicja,Dorota,Ewa,Hanna,Joanna,Katarzyna,Magdalena,Natalia,Zofia"),
    men: list("Adam,Bartosz,Filip,Grzegorz,Jakub,Łukasz,Marek,Paweł,Szymon,Tomasz"),
    families: list("Bielak,Cieślak,Dudek,Gajda,Jastrząb,Kozak,Malec,Nowotny,Olszak,Pietrzyk,Sobota,Wilk,Wróbel,Żak"),
    jobs: list(
      "Prezes zarządu,Kierownik zakupów,Administracja budynków,Kierownik biura,Księgowość,Kierownik projektów,Dział kadr,Sekretariat zarządu,Kierownik IT,Dział zakupów",
    ),
    streets: list("ul. Lipowa,ul. Portowa,pl. Targowy,ul. Młyńska,al. Kasztanowa,ul. Szkolna"),
    address: "% #",
    firms: list(
      "Jaworowa Dolina,Srebrny Staw,Wysoka Brzoza,Leśne Wzgórze,Bursztynek,Żurawia,Stary Sad,Jasny Brzeg,Makowe Pole,Wiklina,Sokolnik",
    ),
    trades: list(
      "Klinika %/Stomatologia %,Akademia %/Szkoła %,Hotel %/Zajazd %,Kancelaria %/% Doradztwo,Zakłady %/% Maszyny,Dom Handlowy %/Delikatesy %,Spedycja %/% Logistyka,% Software/% Systemy,Teatr %/Muzeum %,% Architekci/Budownictwo %",
    ),
  },
  uk: {
    women: list(
      "Оксана=oksana,Дарина=daryna,Ірина=iryna,Леся=lesia,Марічка=marichka,Наталя=natalia,Олена=olena,Соломія=solomiia,Тетяна=tetiana,Уляна=uliana",
    ),
    men: list(
      "Андрій=andrii,Богдан=bohdan,Василь=vasyl,Дмитро=dmytro,Ігор=ihor,Максим=maksym,Назар=nazar,Олексій=oleksii,Остап=ostap,Тарас=taras",
    ),
    families: list(
      "Бондаренко=bondarenko,Вербовик=verbovyk,Гончарук=honcharuk,Дорошенко=doroshenko,Зінчук=zinchuk,Іваненко=ivanenko,Кравець=kravets,Лисенко=lysenko,Марчук=marchuk,Нечай=nechai,Онищук=onyshchuk,Приходько=prykhodko,Ткачук=tkachuk,Шевчук=shevchuk",
    ),
    jobs: list(
      "Генеральний директор,Керівник закупівель,Господарський відділ,Офіс-менеджер,Бухгалтерія,Керівник проєктів,Відділ кадрів,Приймальня директора,Керівник ІТ,Відділ закупівель",
    ),
    streets: list("вул. Липова,вул. Портова,пл. Ринок,вул. Млинова,просп. Каштановий,вул. Шкільна"),
    address: "%, #",
    firms: list(
      "Світанок-Буд=svitanok,Ясенів=yaseniv,Срібна Підкова=sribna-pidkova,Калинова Гора=kalynova-hora,Вітрила=vitryla,Журавлиний Край=zhuravlynyi,Степова Зоря=stepova-zoria,Бурштин-Луг=burshtyn-luh,Дубовий Гай=dubovyi-hai,Синьовир=synovyr,Тиха Гавань=tykha-havan,Полонинка=polonynka",
    ),
    trades: list(
      "Клініка «%»/Стоматологія «%»,Академія «%»/Ліцей «%»,Готель «%»/Садиба «%»,Юридична фірма «%»/Консалтинг «%»,Завод «%»/Майстерні «%»,Крамниці «%»/Меблі «%»,Перевезення «%»/Логістика «%»,Студія «%»/Системи «%»,Театр «%»/Музей «%»,Архітектура «%»/Будівництво «%»",
    ),
  },
  he: {
    women: list("נועה=noa,יעל=yael,תמר=tamar,מיכל=michal,שירה=shira,הילה=hila,ליאת=liat,רותם=rotem"),
    men: list("איתי=itay,אורי=uri,דניאל=daniel,יונתן=yonatan,עומר=omer,גיא=guy,אסף=asaf,נדב=nadav"),
    families: list(
      "אלמוג=almog,ברקת=bareket,גולדשטיין=goldstein,דרורי=drori,הראל=harel,לביא=lavi,מזרחי=mizrahi,נחמיאס=nahmias,סלע=sela,עמיר=amir,פרידמן=fridman,שקד=shaked",
    ),
    jobs: list(
      "מנכ״ל,מחלקת רכש,תפעול ומבנים,משרד ראשי,הנהלת חשבונות,ניהול פרויקטים,משאבי אנוש,לשכת המנכ״ל,מערכות מידע,רכש",
    ),
    streets: list("רחוב האלון,שדרות הנמל,רחוב הגפן,כיכר השוק,דרך היסמין,רחוב התחנה"),
    address: "% #",
    firms: list(
      "ארזי החוף=arzei-hahof,גבעת זית=givat-zayit,מעיין השקד=maayan-hashaked,נווה תמרים=neve-tmarim,רוח ים=ruach-yam,שביל האור=shvil-haor,כרם עדי=kerem-adi,טל הגליל=tal-hagalil,אופק חדש=ofek-hadash",
    ),
    trades: list(
      "מרפאות %/מרפאת שיניים %,מכללת %/בית ספר %,מלון %/אכסניית %,משרד עורכי דין %/ייעוץ %,מפעלי %/מכשור %,רהיטי %/שוק %,הובלות %/לוגיסטיקה %,תוכנה %/מערכות %,תיאטרון %/מוזיאון %,אדריכלות %/בנייה %",
    ),
  },
  pt: {
    women: list("Aline,Beatriz,Camila,Fernanda,Helena,Isabela,Larissa,Renata"),
    men: list("André,Caio,Eduardo,Felipe,Gustavo,Murilo,Rafael,Thiago"),
    families: list(
      "Almeida Prado,Barreto,Cavalcante,Drummond,Figueira,Magalhães,Nogueira,Peixoto,Sampaio,Teixeira,Valadares,Xavier",
    ),
    jobs: list(
      "Diretoria,Gerência de compras,Gerência predial,Gerência de escritório,Contabilidade,Gestão de projetos,Recursos humanos,Assistência à diretoria,Gerência de TI,Compras",
    ),
    streets: list("Rua das Acácias,Avenida do Porto,Praça da Matriz,Rua do Moinho,Alameda dos Ipês,Rua da Estação"),
    address: "%, #",
    firms: list("Ipê Dourado,Serra Mansa,Águas de Prata,Mirante Azul,Jacarandá,Recanto Novo,Bem-te-vi,Lagoa Clara"),
    trades: list(
      "Clínica %/Odontologia %,Instituto %/Colégio %,Hotel %/Pousada %,Advocacia %/% Consultoria,Indústrias %/% Máquinas,Lojas %/Empório %,Transportes %/% Logística,% Sistemas/% Digital,Teatro %/Museu %,% Arquitetura/Construtora %",
    ),
  },
} satisfies Record<string, Language>;

/**
 * Follows from the keys above, so a new language is known here as soon as it has its entry, and
 * one that is removed shows up as an error in each country that still speaks it. Because of this,
 * `languages[firm.language]` in makeStaff needs no check for a missing language. Countries import
 * just this type, which leaves no import at run time.
 */
export type LanguageName = keyof typeof languages;

/** A name as people read it. */
export const shown = (name: string) => name.replace(/=.*/, "");

/**
 * Letters to be replaced before accents are taken off. ł, ø and ß don't come apart under NFD and
 * would be lost: "Paweł" would end as pawe and not as pawel. ä, ö and ü would lose their dots,
 * whereas here "Köhler" becomes koehler, and so does the Swedish "Sjöholm" become sjoeholm. Others
 * such as å are left to NFD: "Åkerlund" gives akerlund. Small letters suffice, as `written` lowers
 * the name first. A letter added here must also go into the pattern in `written`, or it is never
 * looked up.
 */
const letters: Record<string, string> = { ł: "l", ø: "o", ß: "ss", ä: "ae", ö: "oe", ü: "ue" };

/** A name as it stands in mail and web addresses. */
export const written = (name: string) =>
  (name.split("=")[1] ?? name)
    .toLowerCase()
    .replace(/[łøßäöü]/g, (letter) => letters[letter] ?? letter)
    .normalize("NFD")
    .replace(/[^a-z0-9 -]/g, "")
    .replace(/ +/g, "-");
