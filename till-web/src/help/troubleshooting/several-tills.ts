import type { TroubleshootingEntry } from './entry.ts';

/** What comes with a second till or a second shop. */
export const SEVERAL_TILLS: readonly TroubleshootingEntry[] = [
  {
    id: 'autre-caisse',
    codes: [
      'cross_till_return_requires_cloud',
      'cross_till_return_not_allowed',
      'return_exceeds_remaining',
      'origin_till_not_synced',
      'same_till',
    ],
    title: {
      fr: "Retour d'un ticket fait sur une autre caisse",
      en: 'Returning a receipt from another till',
      ar: 'إرجاع وصل من صندوق آخر',
    },
    fix: {
      fr: "Un ticket fait sur une autre caisse ne se retourne ici qu'en ligne : le cloud réserve les quantités rendues, pour qu'un article ne soit jamais remboursé deux fois. Sans internet, faites le retour sur la caisse qui a vendu. Les ventes à crédit et les échanges se traitent toujours sur cette caisse-là. Si elle ne s'est pas synchronisée, faites aussi le retour sur elle. Des articles déjà retournés ont été remboursés, sur cette caisse ou sur une autre.",
      en: "A receipt made on another till can be returned here only online: the cloud reserves the returned quantities, so that an item is never refunded twice. Without the internet, make the return on the till that made the sale. Credit sales and exchanges are always handled on that till. If it hasn't synced, make the return there too. Items already returned have been refunded, on this till or another.",
      ar: 'الوصل الصادر عن صندوق آخر لا يُرجع هنا إلا عبر الإنترنت: تحجز السحابة الكميات المرجعة حتى لا يُسترد ثمن صنف مرتين. دون إنترنت، أجرِ الإرجاع على الصندوق الذي باع. البيع بالدين والاستبدال يُعالجان دائمًا على ذلك الصندوق. وإذا لم يُزامَن بعد، فأجرِ الإرجاع عليه أيضًا. الأصناف التي سبق إرجاعها رُدّ ثمنها، على هذا الصندوق أو على غيره.',
    },
  },
  {
    id: 'credit-caisses',
    codes: ['credit_allowance_insufficient', 'credit_ceiling_exhausted'],
    title: {
      fr: 'Crédit client avec plusieurs caisses',
      en: 'Customer credit across several tills',
      ar: 'دين الزبون مع عدة صناديق',
    },
    fix: {
      fr: "Avec plusieurs caisses, chacune détient une part du plafond de crédit du client, complétée automatiquement quand elle est en ligne. Si la part de cette caisse est épuisée, reconnectez-la à internet et réessayez. Si le plafond est atteint sur l'ensemble des caisses, le client doit rembourser une partie, ou le propriétaire relève le plafond.",
      en: "With several tills, each holds a share of the customer's credit limit, topped up automatically while it is online. If this till's share is used up, reconnect it to the internet and try again. If the limit is reached over all the tills together, the customer must repay part, or the owner raises the limit.",
      ar: 'مع عدة صناديق، يحمل كل صندوق حصة من سقف ائتمان الزبون، تُستكمل تلقائيًا ما دام متصلًا. إذا نفدت حصة هذا الصندوق، أعد وصله بالإنترنت وحاول من جديد. إذا بُلغ السقف في مجموع الصناديق، فعلى الزبون تسديد جزء، أو يرفع المالك السقف.',
    },
  },
  {
    id: 'points-fidelite',
    codes: [
      'loyalty_redeem_disabled',
      'loyalty_customer_required',
      'loyalty_points_insufficient',
      'loyalty_redeem_below_minimum',
      'loyalty_redeem_cap_exceeded',
      'loyalty_points_exhausted',
      'loyalty_tills_not_synced',
      'loyalty_sales_quarantined',
    ],
    title: {
      fr: 'Paiement en points fidélité refusé',
      en: 'Loyalty points payment refused',
      ar: 'الأداء بنقاط الوفاء مرفوض',
    },
    fix: {
      fr: "Un gérant doit d'abord activer **Promotions et fidélité › Payer avec des points**, et le client fidélité doit être choisi sur le ticket avant d'encaisser. S'il manque des points, baissez la part en points et réglez le reste autrement. Un gérant peut fixer un minimum par paiement et un maximum par ticket. Avec plusieurs caisses, le solde de points est demandé en ligne : si des points viennent d'être dépensés sur une autre caisse, réessayez dans quelques minutes. Après l'ajout d'une caisse, chaque caisse doit se synchroniser une fois avant que les points refonctionnent ; une seule caisse restée hors ligne les bloque sur les autres jusqu'à sa synchronisation.",
      en: 'A manager must first turn on **Promotions and loyalty › Pay with points**, and the loyalty customer must be set on the receipt before charging. If points are short, lower the points share and pay the rest another way. A manager can set a minimum per payment and a maximum per receipt. With several tills, the points balance is fetched online: if points were just spent on another till, try again in a few minutes. After a till joins, each till must sync once before points work again; one till left offline holds them back on the others until it syncs.',
      ar: 'يجب أن يفعّل مسير أولًا **العروض والوفاء › الأداء بالنقاط**، وأن يُختار زبون الوفاء في الوصل قبل التحصيل. إذا لم تكفِ النقاط، اخفض حصة النقاط وأدِّ البقية بوسيلة أخرى. يمكن للمسير تحديد حد أدنى لكل أداء وحد أقصى لكل وصل. مع عدة صناديق، يُطلب رصيد النقاط عبر الإنترنت: إذا صُرفت نقاط للتو على صندوق آخر فأعد المحاولة بعد دقائق. بعد إضافة صندوق، يجب أن يُزامَن كل صندوق مرة قبل أن تعمل النقاط من جديد؛ وصندوق واحد بقي دون إنترنت يوقفها على الباقي إلى أن يُزامَن.',
    },
  },
  {
    id: 'numero-serie',
    codes: [
      'serial_required',
      'serial_invalid',
      'serial_duplicate',
      'serial_not_in_stock',
      'serial_already_known',
      'serial_not_on_sale',
      'serial_tracking',
      'imei_check_digit',
      'imei_override_reason_required',
    ],
    title: {
      fr: 'Numéro de série ou IMEI refusé',
      en: 'Serial number or IMEI refused',
      ar: 'رقم تسلسلي أو IMEI مرفوض',
    },
    fix: {
      fr: "Un produit suivi par numéro de série demande un numéro par unité, à la réception, à la vente, au retour et au transfert : la quantité est le nombre de numéros. Un IMEI a 15 chiffres, dont le dernier est un chiffre de contrôle : ressaisissez-le ou scannez la boîte. Seul un numéro en stock sur cette caisse peut être vendu : l'écran **Numéros de série** dit où il se trouve, et un appareil détenu par une autre caisse du magasin passe d'abord ici par **Transferts**. Un vrai IMEI dont le chiffre de contrôle est faux (appareil reconditionné ou importé) s'accepte à la réception ou au comptage avec un motif, et avec la validation d'un gérant pour un caissier ; il est marqué « IMEI non vérifié ». Les unités entrées en stock avant le suivi n'ont pas de numéro : ouvrez le produit dans **Stock**, puis **Compter les numéros**. Un appareil vendu ne revient que par le retour de sa vente, limité aux numéros de ce ticket, jamais par une réception. Le suivi demande un produit vendu à la pièce et sans suivi par lot, et la garantie demande le suivi.",
      en: "A serial-tracked product needs one number per unit, at receiving, sale, return and transfer: the quantity is the count of numbers. An IMEI has 15 digits, the last being a check digit: type it again or scan the box. Only a number in stock on this till can be sold: the **Serial numbers** screen tells where it is, and a unit held by another till of the shop first comes here through **Transfers**. A real IMEI whose check digit is wrong (a refurbished or imported unit) is accepted at receiving or at a count with a reason, and for a cashier with a manager's approval; it is tagged “IMEI not verified”. Units stocked before tracking have no number: open the product in **Stock**, then **Count numbers**. A sold unit only comes back through the return of its sale, limited to the numbers on that receipt, never through receiving. Tracking needs a product sold by the piece without batch tracking, and a warranty needs tracking.",
      ar: 'المنتج المتتبَّع بالرقم التسلسلي يتطلب رقمًا لكل وحدة عند الاستلام والبيع والإرجاع والتحويل: الكمية هي عدد الأرقام. يتكون IMEI من 15 رقمًا آخرها رقم تحقق: أعد كتابته أو امسح العلبة. لا يُباع إلا رقم موجود في مخزون هذا الصندوق: شاشة **الأرقام التسلسلية** تبيّن مكانه، والجهاز الموجود لدى صندوق آخر في المتجر يُنقل أولًا إلى هنا عبر **التحويلات**. رقم IMEI الحقيقي الذي رقم تحققه خاطئ (جهاز مجدَّد أو مستورد) يُقبل عند الاستلام أو العدّ مع ذكر سبب، وبمصادقة مسير إذا تعلق الأمر بأمين الصندوق؛ ويوسم بـ«IMEI غير متحقَّق منه». الوحدات التي دخلت المخزون قبل التتبع لا رقم لها: افتح المنتج في **المخزون** ثم **عدّ الأرقام**. الجهاز المبيع لا يعود إلا بإرجاع بيعه، وفي حدود أرقام ذلك الوصل، لا بالاستلام أبدًا. يتطلب التتبع منتجًا يُباع بالقطعة وغير متتبَّع بالحصص، ويتطلب الضمان التتبع.',
    },
  },
  {
    id: 'tarif-client',
    codes: ['customer_group_pricing', 'unknown_customer_group'],
    title: {
      fr: 'Prix du groupe de clients refusé',
      en: 'Customer group price refused',
      ar: 'ثمن فئة الزبناء مرفوض',
    },
    fix: {
      fr: "Un ticket n'a qu'**un seul client**, pour la fidélité comme pour le crédit : pour faire crédit à quelqu'un d'autre, changez d'abord le client du ticket. Sur une commande du café ou du restaurant, ce sont les prix du menu qui comptent : retirez le client, ou vendez ces articles hors de la commande. Si le groupe manque sur cette caisse (archivé ou pas encore reçu), synchronisez puis réessayez. Les groupes se gèrent dans l'espace propriétaire, sous « Groupes de clients ».",
      en: "A receipt has **one customer only**, for loyalty and for credit alike: to give credit to someone else, change the receipt's customer first. On a café or restaurant order, the menu prices apply: remove the customer, or sell those items outside the order. If the group is missing on this till (archived or not yet received), sync and try again. Groups are managed in the owner's area, under “Customer groups”.",
      ar: 'للوصل **زبون واحد فقط**، للوفاء وللدين معًا: لمنح الدين لشخص آخر، غيّر زبون الوصل أولًا. في طلب المقهى أو المطعم تسري أثمنة القائمة: أزل الزبون، أو بع هذه الأصناف خارج الطلب. إذا كانت الفئة غير موجودة على هذا الصندوق (مؤرشفة أو لم تصل بعد)، زامن ثم أعد المحاولة. تُدار الفئات في فضاء المالك، تحت «فئات الزبناء».',
    },
  },
  {
    id: 'compte-magasin',
    codes: ['staff_outlet_not_allowed', 'staff_not_synced'],
    title: {
      fr: 'Compte non autorisé dans ce magasin',
      en: 'Account not allowed in this shop',
      ar: 'حساب غير مسموح به في هذا المتجر',
    },
    fix: {
      fr: "Un compte peut être limité à certains magasins, dans « Équipe › Accès ». Connectez-vous avec un compte autorisé ici, ou demandez au propriétaire d'étendre votre accès. Un compte tout juste créé n'arrive sur les autres caisses qu'après une synchronisation : réessayez un peu plus tard.",
      en: 'An account can be limited to some shops, under “Team › Access”. Sign in with an account that is allowed here, or ask the owner to extend your access. An account that was just created reaches the other tills only after a sync: try again a little later.',
      ar: 'يمكن حصر الحساب في بعض المتاجر، من «الفريق › الصلاحيات». ادخل بحساب مسموح به هنا، أو اطلب من المالك توسيع ولوجك. الحساب المنشأ للتو لا يصل إلى الصناديق الأخرى إلا بعد مزامنة: أعد المحاولة بعد قليل.',
    },
  },
  {
    id: 'compte-autre-magasin',
    codes: ['staff_secrets_elsewhere'],
    title: {
      fr: "Compte d'un autre magasin",
      en: 'Account from another shop',
      ar: 'حساب من متجر آخر',
    },
    fix: {
      fr: "Une caisse ne garde le code PIN et la double authentification que des comptes autorisés dans son magasin. Le compte d'une personne d'un autre magasin figure dans la liste, mais son nom, son rôle, ses magasins, son code PIN et sa double authentification se modifient depuis une caisse de son magasin, ou depuis le tableau de bord en ligne.",
      en: "A till holds PINs and two-step verification only for the accounts allowed in its own shop. The account of a person from another shop is listed here, but its name, role, shops, PIN and two-step verification are edited from a till of that person's shop, or from the online dashboard.",
      ar: 'لا يحتفظ الصندوق بالرمز السري والتحقق بخطوتين إلا للحسابات المسموح بها في متجره. يظهر حساب شخص من متجر آخر في القائمة، لكن اسمه ودوره ومتاجره ورمزه السري وتحققه بخطوتين تُعدَّل من صندوق في متجره، أو من لوحة القيادة عبر الإنترنت.',
    },
  },
  {
    id: 'code-proprietaire',
    codes: [
      'owner_not_synced',
      'owner_factor_required',
      'owner_factor_unavailable',
      'owner_factor_pending',
      'device_key_invalid',
      'device_key_conflict',
      'device_key_pending',
    ],
    title: {
      fr: "Code du tableau de bord ou d'une nouvelle caisse refusé",
      en: 'Dashboard or new till code refused',
      ar: 'رفض رمز لوحة القيادة أو رمز صندوق جديد',
    },
    fix: {
      fr: "Pour obtenir un code du tableau de bord en ligne, de récupération d'accès ou d'une nouvelle caisse, il faut le code à 6 chiffres de l'application d'authentification du propriétaire, que le serveur {brand} vérifie. Saisissez celui qui s'affiche à l'instant ; s'il vient de servir, attendez le suivant. Si le serveur ne connaît pas encore le compte, laissez la caisse connectée jusqu'à la fin de sa synchronisation, puis réessayez. Une double authentification tout juste réactivée sur une caisse n'est acceptée que 24 heures plus tard, au cas où quelqu'un d'autre l'aurait changée. La caisse signe aussi chaque demande avec sa propre clé de sécurité : une clé enregistrée après une mise à jour n'est acceptée que 24 heures plus tard. Si le serveur ne reconnaît pas la clé, vérifiez la date et l'heure de la caisse. S'il détient une autre clé pour cette caisse, appelez tout de suite l'assistance ; cela arrive aussi après la restauration d'une ancienne sauvegarde. Seul un propriétaire peut obtenir ces codes.",
      en: "A code for the online dashboard, for access recovery or for a new till needs the 6-digit code of the owner's authenticator app, which the {brand} server checks. Type the one shown right now; if it has just been used, wait for the next. If the server doesn't know the account yet, leave the till connected until its sync is done, then try again. Two-step verification that was just turned on again on a till is accepted only 24 hours later, in case someone else changed it. The till also signs each request with a security key of its own: a key registered after an update is accepted only 24 hours later. If the server doesn't recognise the key, check the till's date and time. If it holds another key for this till, call support at once; this also happens after an old backup has been restored. Only an owner can obtain these codes.",
      ar: 'للحصول على رمز للوحة القيادة عبر الإنترنت أو لاسترجاع الولوج أو لصندوق جديد، يلزم الرمز المكوّن من 6 أرقام من تطبيق مصادقة المالك، ويتحقق منه خادم {brand}. أدخل الرمز المعروض الآن؛ وإذا استُعمل للتو فانتظر التالي. إذا كان الخادم لا يعرف الحساب بعد، اترك الصندوق متصلًا حتى تنتهي مزامنته ثم أعد المحاولة. التحقق بخطوتين الذي أُعيد تفعيله للتو على صندوق لا يُقبل إلا بعد 24 ساعة، احتياطًا من أن يكون شخص آخر قد غيّره. يوقّع الصندوق أيضًا كل طلب بمفتاح أمان خاص به: المفتاح المسجَّل بعد تحديث لا يُقبل إلا بعد 24 ساعة. إذا لم يتعرف الخادم على المفتاح، تحقق من تاريخ الصندوق وساعته. وإذا كان لديه مفتاح آخر لهذا الصندوق، فاتصل بالدعم فورًا؛ يحدث هذا أيضًا بعد استعادة نسخة احتياطية قديمة. لا يحصل على هذه الرموز إلا مالك.',
    },
  },
  {
    id: 'assortiment-magasin',
    codes: ['product_not_listed', 'outlet_product_not_found'],
    title: {
      fr: 'Produit non vendu dans ce magasin, prix propre au magasin',
      en: 'Product not sold in this shop, shop-specific price',
      ar: 'منتج لا يُباع في هذا المتجر، ثمن خاص بالمتجر',
    },
    fix: {
      fr: "Le propriétaire décide de l'assortiment et des prix propres à chaque magasin, dans **Caisses et magasins › Prix et assortiment par magasin** ou sous « Prix par magasin » dans l'espace propriétaire. Un produit retiré de l'assortiment disparaît de cette caisse et son code-barres est refusé ; son historique et son stock ne changent pas. Vendez autre chose, ou demandez au propriétaire de le remettre en vente. Ces changements arrivent à la prochaine synchronisation, en quelques minutes. Si le cloud ne connaît pas le magasin ou le produit, synchronisez le catalogue puis réessayez. Un prix qui change tout seul à une heure donnée a été programmé par le propriétaire : reçu à l'avance, il s'applique à l'heure du magasin, même hors ligne. Vous le trouvez dans **Catalogue › Prix programmés**.",
      en: "The owner decides each shop's range and own prices, under **Tills and shops › Prices and range by shop** or under “Prices by shop” in the owner's area. A product taken off the range disappears from this till and its barcode is refused; its history and stock don't change. Sell something else, or ask the owner to list it again. Such changes arrive with the next sync, within minutes. If the cloud doesn't know the shop or the product, sync the catalogue and try again. A price that changes by itself at a given hour was scheduled by the owner: received in advance, it applies on time in the shop's time, even offline. You find it under **Catalogue › Scheduled prices**.",
      ar: 'يحدد المالك تشكيلة كل متجر وأثمنته الخاصة، في **الصناديق والمتاجر › الأثمنة والتشكيلة حسب المتجر** أو تحت «الأثمنة حسب المتجر» في فضاء المالك. المنتج المسحوب من التشكيلة يختفي من هذا الصندوق ويُرفض رمزه الشريطي؛ ولا يتغير سجله ولا مخزونه. بع شيئًا آخر، أو اطلب من المالك إعادته إلى البيع. تصل هذه التغييرات مع المزامنة التالية، خلال دقائق. إذا كانت السحابة لا تعرف المتجر أو المنتج، زامن الكتالوج ثم أعد المحاولة. الثمن الذي يتغير وحده في ساعة معينة برمجه المالك: يصل مسبقًا ويُطبَّق في موعده بتوقيت المتجر، حتى دون إنترنت. تجده في **المنتجات › الأثمنة المبرمجة**.',
    },
  },
  {
    id: 'promo-magasins',
    codes: ['promotion_outlets_invalid'],
    title: {
      fr: 'Promotion limitée à certains magasins',
      en: 'Promotion limited to certain shops',
      ar: 'عرض محصور في بعض المتاجر',
    },
    fix: {
      fr: "Dans **Promotions et fidélité**, une promotion vaut pour tous les magasins ou pour certains seulement : dans ce cas, cochez-en au moins un. Elle est enregistrée sur la caisse où elle est créée ; limitée à un autre magasin, elle y reste visible, marquée « Pas dans ce magasin », et ne s'applique jamais ici. La liste des magasins est celle de la dernière synchronisation : un nouveau magasin apparaît après la suivante.",
      en: 'Under **Promotions and loyalty**, a promotion applies to all shops or to some only: in that case, tick at least one. It is stored on the till where it is created; limited to another shop, it stays visible there, marked “Not in this shop”, and never applies here. The list of shops is that of the last sync: a new shop shows after the next one.',
      ar: 'في **العروض والوفاء**، يسري العرض على كل المتاجر أو على بعضها فقط: وفي هذه الحالة أشّر على متجر واحد على الأقل. يُحفظ العرض على الصندوق الذي أُنشئ فيه؛ وإذا حُصر في متجر آخر يبقى ظاهرًا فيه بوسم «ليس في هذا المتجر» ولا يُطبَّق هنا أبدًا. قائمة المتاجر هي قائمة آخر مزامنة: يظهر المتجر الجديد بعد المزامنة التالية.',
    },
  },
  {
    id: 'promo-centrale',
    codes: ['promotion_central_read_only'],
    title: {
      fr: 'Promotion « Centrale » non modifiable sur la caisse',
      en: "“Central” promotion can't be edited on the till",
      ar: 'عرض «مركزي» لا يُعدَّل على الصندوق',
    },
    fix: {
      fr: "Une promotion marquée **Centrale** a été créée par le propriétaire, ou par le franchisé, sous « Promotions » dans l'espace propriétaire. Elle arrive avec le catalogue et s'applique exactement comme une promotion de la caisse, mais ne se modifie, ne se désactive et ne s'archive que dans l'espace propriétaire. Demandez au propriétaire : le changement arrive à la prochaine synchronisation, quelques minutes plus tard. Pour une offre propre à cette caisse, touchez **Nouvelle promotion**. Une promotion centrale et une promotion locale ne se cumulent jamais sur une même ligne : la caisse applique la plus avantageuse pour le client.",
      en: "A promotion marked **Central** was made by the owner, or by the franchisee, under “Promotions” in the owner's area. It arrives with the catalogue and applies exactly like a promotion of the till, but is edited, turned off or archived only in the owner's area. Ask the owner: the change arrives with the next sync, a few minutes later. For an offer of this till alone, tap **New promotion**. A central promotion and a local one never add up on the same line: the till applies the one that is better for the customer.",
      ar: 'العرض الموسوم بـ**مركزي** أنشأه المالك، أو صاحب الامتياز، تحت «العروض» في فضاء المالك. يصل مع الكتالوج ويُطبَّق تمامًا كعرض الصندوق، لكنه لا يُعدَّل ولا يُعطَّل ولا يُؤرشف إلا في فضاء المالك. اطلب ذلك من المالك: يصل التغيير مع المزامنة التالية، بعد دقائق. لعرض خاص بهذا الصندوق، المس **عرض جديد**. لا يجتمع عرض مركزي وعرض محلي على السطر نفسه أبدًا: يطبّق الصندوق الأفضل للزبون.',
    },
  },
  {
    id: 'ajout-caisse',
    codes: [
      'join_code_invalid',
      'join_code_used',
      'join_code_expired',
      'join_code_wrong_outlet',
      'outlet_not_found',
      'staff_sync_disabled',
    ],
    title: {
      fr: 'Ajouter une caisse ou un magasin',
      en: 'Adding a till or a shop',
      ar: 'إضافة صندوق أو متجر',
    },
    fix: {
      fr: "Le code pour ajouter une caisse se demande sur une caisse déjà en service, dans « Caisses et magasins » ; il est valable 15 minutes et ne sert qu'une fois. Après un échec, demandez un nouveau code et saisissez-le sans espaces. Après plusieurs essais faux, attendez quelques minutes. Si le cloud refuse plusieurs caisses parce qu'une clé n'est pas configurée, appelez l'assistance : c'est un réglage du serveur.",
      en: "The code for adding a till is requested on a till already in service, under “Tills and shops”; it is valid for 15 minutes and works once. After a failure, ask for a new code and type it without spaces. After several wrong tries, wait a few minutes. If the cloud refuses several tills because a key isn't configured, call support: it is a setting of the server.",
      ar: 'يُطلب رمز إضافة صندوق على صندوق يعمل مسبقًا، في «الصناديق والمتاجر»؛ وهو صالح 15 دقيقة ولمرة واحدة. بعد فشل، اطلب رمزًا جديدًا وأدخله دون فراغات. بعد عدة محاولات خاطئة، انتظر بضع دقائق. إذا رفضت السحابة تعدد الصناديق لأن مفتاحًا غير مضبوط، فاتصل بالدعم: إنه إعداد في الخادم.',
    },
  },
];
