import type { TroubleshootingEntry } from './entry.ts';

/** The café's orders, menu and tills; expenses. */
export const CAFE: readonly TroubleshootingEntry[] = [
  {
    id: 'cafe-pack',
    codes: ['cafe_pack_disabled', 'cafe_pack_busy'],
    title: {
      fr: 'Pack café désactivé ou impossible à désactiver',
      en: "Café pack turned off or can't be turned off",
      ar: 'باقة المقهى معطّلة أو يتعذر تعطيلها',
    },
    fix: {
      fr: 'Le propriétaire ou un gérant active le pack café (options, formules, commandes en cuisine) dans **Reçus et impression › Pack café**. Il ne se désactive pas tant que des commandes sont ouvertes ou que des tickets cuisine ne sont pas arrivés. Encaissez ou annulez les commandes ouvertes dans **Commandes**, réglez les tickets signalés par **Afficher**, **Déjà reçu en cuisine** ou **Imprimer à la caisse**, puis réessayez. Pour tout un poste à la fois : **Voir les tickets**, puis **Tout est déjà reçu en cuisine**. Les ventes passées ne changent pas.',
      en: "The owner or a manager turns the café pack on (options, combos, kitchen orders) under **Receipts and printing › Café pack**. It can't be turned off while orders are open or kitchen tickets are undelivered. Charge or cancel the open orders in **Orders**, settle the flagged tickets with **Show**, **Already received in the kitchen** or **Print at the till**, then try again. For a whole station at once: **View tickets**, then **Everything already received in the kitchen**. Past sales don't change.",
      ar: 'يفعّل المالك أو مسير باقة المقهى (الخيارات، الوجبات، طلبات المطبخ) في **الوصولات والطباعة › باقة المقهى**. لا يمكن تعطيلها ما دامت هناك طلبات مفتوحة أو تذاكر مطبخ لم تصل. حصّل الطلبات المفتوحة أو ألغها في **الطلبات**، وعالج التذاكر المنبَّه إليها بـ**عرض** أو **استُلم في المطبخ** أو **الطباعة في الصندوق**، ثم أعد المحاولة. لمركز كامل دفعة واحدة: **عرض التذاكر**، ثم **استُلم كل شيء في المطبخ**. المبيعات السابقة لا تتغير.',
    },
  },
  {
    id: 'cafe-options',
    codes: [
      'product_sold_out',
      'modifier_selection_invalid',
      'combo_selection_invalid',
      'kitchen_note_too_long',
      'cafe_order_line_money_forbidden',
    ],
    title: {
      fr: 'Café : article épuisé, options ou formule refusées',
      en: 'Café: item sold out, options or combo refused',
      ar: 'المقهى: صنف نافد، خيارات أو وجبة مرفوضة',
    },
    fix: {
      fr: "Un article marqué **Épuisé** ne se vend plus de la journée : retirez-le du ticket, ou remettez-le en vente par le menu ⋮ de sa tuile ou par **Mode épuisé**. Sur une commande déjà envoyée en cuisine, remettez seulement la quantité envoyée : ce qui est servi reste à payer. Si les options d'une ligne ne sont plus valables (option retirée, choix obligatoire manquant), touchez la ligne, puis **Options / note**, et choisissez de nouveau ; une formule se retire et se recompose. Une note pour la cuisine compte 140 caractères au plus. Une commande envoyée en cuisine ne porte ni remise sur un article ni prix modifié : retirez-les, ou encaissez tout de suite. Une remise sur tout le ticket reste possible au paiement.",
      en: "An item marked **Sold out** can't be sold for the rest of the day: take it off the receipt, or put it back on sale from the ⋮ menu of its tile or from **Sold-out mode**. On an order already sent to the kitchen, only put back the quantity that was sent: what was served is still to be paid. If a line's options are no longer valid (an option withdrawn, a required choice missing), tap the line, then **Options / note**, and choose again; a combo is removed and put together again. A note for the kitchen holds 140 characters at most. An order sent to the kitchen carries neither an item discount nor a changed price: remove them, or charge at once. A discount on the whole receipt is still possible at payment.",
      ar: 'الصنف الموسوم بـ**نفد** لا يُباع بقية اليوم: أزله من الوصل، أو أعده إلى البيع من قائمة ⋮ على زره أو من **وضع النفاد**. في طلب أُرسل إلى المطبخ، أعد فقط الكمية المرسلة: ما قُدّم يبقى مستحق الأداء. إذا لم تعد خيارات سطر صالحة (خيار مسحوب، اختيار إلزامي ناقص)، المس السطر ثم **الخيارات / ملاحظة** واختر من جديد؛ أما الوجبة فتُزال وتُركَّب من جديد. ملاحظة المطبخ 140 حرفًا على الأكثر. الطلب المرسل إلى المطبخ لا يحمل تخفيضًا على صنف ولا ثمنًا معدّلًا: أزلهما، أو حصّل فورًا. يبقى التخفيض على الوصل كله ممكنًا عند الأداء.',
    },
  },
  {
    id: 'cafe-commandes',
    codes: [
      'cafe_order_not_found',
      'cafe_order_revision_conflict',
      'cafe_order_lines_not_allowed',
      'cafe_order_price_changed',
      'cafe_order_no_change',
      'cafe_order_not_open',
      'cafe_order_reason_required',
      'cafe_line_id_duplicate',
      'cafe_line_id_unknown',
      'idempotency_key_reused',
    ],
    title: {
      fr: 'Café : commande modifiée ailleurs, prix changé ou rien à renvoyer',
      en: 'Café: order changed elsewhere, price changed or nothing to resend',
      ar: 'المقهى: طلب عُدّل في مكان آخر، ثمن تغيّر أو لا شيء لإعادة إرساله',
    },
    fix: {
      fr: "Une commande ne se modifie qu'à partir de sa dernière version : si une autre caisse ou un autre onglet l'a changée, la caisse la recharge ; relisez-la, puis renvoyez-la. Une commande ouverte s'encaisse au montant de son ticket cuisine, aux prix fixés à l'envoi. Seul un changement de taux de TVA arrête le paiement : **Reprendre** puis **Renvoyer en cuisine** confirme le nouveau total. Si la caisse dit « Rien n'a changé », modifiez un article, une option, une note, le mode de commande ou le nom avant de renvoyer. Une commande payée ou annulée ne se reprend pas. Annuler une commande demande un motif. Si le message parle d'une opération déjà enregistrée ou d'une ligne inconnue, fermez la commande, rouvrez **Commandes** et recommencez.",
      en: "An order is changed only from its latest version: if another till or another tab changed it, the till loads it again; look it over, then resend it. An open order is charged at the amount of its kitchen ticket, at the prices fixed when it was sent. Only a change of VAT rate stops the payment: **Resume** then **Resend to kitchen** confirms the new total. If the till says “Nothing changed”, change an item, an option, a note, the order type or the name before resending. A paid or cancelled order can't be resumed. Cancelling an order takes a reason. If the message speaks of an operation already recorded or of an unknown line, close the order, open **Orders** again and start over.",
      ar: 'لا يُعدَّل الطلب إلا انطلاقًا من آخر نسخة له: إذا غيّره صندوق آخر أو علامة تبويب أخرى، يعيد الصندوق تحميله؛ راجعه ثم أعد إرساله. يُحصَّل الطلب المفتوح بمبلغ تذكرة مطبخه، بالأثمنة المثبتة عند الإرسال. لا يوقف الأداءَ إلا تغيير نسبة الضريبة: **استئناف** ثم **إعادة الإرسال إلى المطبخ** يؤكد المجموع الجديد. إذا قال الصندوق «لم يتغير شيء»، فغيّر صنفًا أو خيارًا أو ملاحظة أو نوع الطلب أو الاسم قبل إعادة الإرسال. الطلب المدفوع أو الملغى لا يُستأنف. إلغاء الطلب يتطلب سببًا. إذا تحدثت الرسالة عن عملية سبق تسجيلها أو عن سطر غير معروف، أغلق الطلب وافتح **الطلبات** من جديد وأعد العملية.',
    },
  },
  {
    id: 'cafe-payees',
    codes: [
      'cafe_order_paid_change_needs_refund',
      'cafe_order_not_paid',
      'use_cafe_refund',
      'cafe_order_addition_refused',
      'cafe_refund_sale_required',
      'cafe_order_sale_unknown',
    ],
    title: {
      fr: 'Café : modifier, annuler ou rembourser une commande payée',
      en: 'Café: change, cancel or refund a paid order',
      ar: 'المقهى: تعديل طلب مدفوع أو إلغاؤه أو استرجاعه',
    },
    fix: {
      fr: "Les commandes payées se traitent dans **Commandes › Payées**. **Modifier** ne change que les choix et les notes pour la cuisine, garde le montant et demande un motif. Pour retirer ou changer un article, touchez **Rembourser** : par quantité sur chaque ligne, pour une formule entière ou pour un de ses éléments ; la caisse émet un avoir (A-xxxxxx) et envoie l'annulation en cuisine. La vente d'une commande café ne passe jamais par l'écran des retours ni par un échange : sur la vente, le bouton « Rembourser la commande », suivi de son numéro, mène droit au remboursement. Une commande pas encore payée s'annule par **Commandes › Ouvertes › Annuler**. **Ajouter** complète une commande payée, le jour même et sur la caisse qui la détient ; l'ajout est une vente à part. Une commande payée en plusieurs ventes se rembourse **une vente à la fois** : choisissez, dans le remboursement, la première vente ou l'un des ajouts.",
      en: 'Paid orders are handled under **Orders › Paid**. **Edit** changes only the choices and the notes for the kitchen, keeps the amount and takes a reason. To remove or change an item, tap **Refund**: by quantity on each line, for a whole combo or for one of its components; the till issues a credit note (A-xxxxxx) and sends the cancellation to the kitchen. The sale of a café order never goes through the returns screen or an exchange: on the sale, the button “Refund order”, followed by its number, leads straight to the refund. An order not yet paid is cancelled with **Orders › Open › Cancel**. **Add** puts more items on a paid order, on the same day and on the till that holds it; the addition is a sale of its own. An order paid in several sales is refunded **one sale at a time**: in the refund, choose the first sale or one of the additions.',
      ar: 'تُعالج الطلبات المدفوعة في **الطلبات › مدفوعة**. زر **تعديل** لا يغيّر إلا الاختيارات وملاحظات المطبخ، ويُبقي المبلغ ويتطلب سببًا. لإزالة صنف أو تغييره، المس **استرجاع**: بالكمية في كل سطر، لوجبة كاملة أو لأحد مكوناتها؛ يُصدر الصندوق إشعارًا دائنًا (A-xxxxxx) ويرسل الإلغاء إلى المطبخ. بيع طلب المقهى لا يمر أبدًا بشاشة المرتجعات ولا بالاستبدال: في البيع، يقود الزر «استرجاع الطلب» المتبوع برقمه إلى الاسترجاع مباشرة. الطلب غير المدفوع بعد يُلغى عبر **الطلبات › مفتوحة › إلغاء**. زر **إضافة** يزيد أصنافًا إلى طلب مدفوع، في اليوم نفسه وعلى الصندوق الذي يحمله؛ والإضافة بيع مستقل. الطلب المدفوع في عدة مبيعات يُسترجع **بيعًا واحدًا في كل مرة**: اختر عند الاسترجاع البيع الأول أو إحدى الإضافات.',
    },
  },
  {
    id: 'pourboires',
    codes: ['tip_invalid', 'tips_disabled', 'tip_reversal_refused', 'tax_mode_rate_invalid'],
    title: {
      fr: 'Pourboire refusé, ou impossible à annuler',
      en: "Tip refused, or can't be cancelled",
      ar: 'بقشيش مرفوض أو يتعذر إلغاؤه',
    },
    fix: {
      fr: "Un gérant doit d'abord activer les pourboires dans **Reçus et impression › Pourboires**. Un pourboire se prend en espèces sur l'argent remis, ou par carte dans le montant tapé sur le terminal avant de présenter la carte ; jamais à crédit. Il ne peut pas dépasser le montant de la vente ou, sur un petit ticket, un plafond fixe. **Annuler le pourboire**, dans la vente, demande un gérant ou sa validation : une seule fois, le jour de la vente et sur la même caisse. La TVA selon le mode de commande reste vide au Maroc, et ne vaut que pour des taux TTC.",
      en: "A manager must first turn tips on under **Receipts and printing › Tips**. A tip is taken in cash out of the money handed over, or by card within the amount keyed on the terminal before the card is presented; never on credit. It can't exceed the amount of the sale or, on a small receipt, a fixed cap. **Cancel the tip**, in the sale, takes a manager or their approval: once only, on the day of the sale and on the same till. VAT by order type stays empty in Morocco, and applies only to tax-inclusive rates.",
      ar: 'يجب أن يفعّل مسير البقشيش أولًا في **الوصولات والطباعة › البقشيش**. يؤخذ البقشيش نقدًا من المال المسلَّم، أو بالبطاقة ضمن المبلغ المُدخل في جهاز الأداء قبل تقديم البطاقة؛ ولا يكون بالدين أبدًا. لا يمكن أن يتجاوز مبلغ البيع، أو سقفًا ثابتًا في الوصل الصغير. زر **إلغاء البقشيش** في البيع يتطلب مسيرًا أو موافقته: مرة واحدة، يوم البيع وعلى الصندوق نفسه. الضريبة حسب نوع الطلب تبقى فارغة في المغرب، ولا تسري إلا على النسب الشاملة للرسوم.',
    },
  },
  {
    id: 'cafe-plusieurs-caisses',
    codes: [
      'cafe_order_other_till',
      'cafe_handover_refused',
      'cafe_handover_timeout',
      'cafe_till_limit',
      'cafe_till_is_secondary',
      'cafe_till_is_hub',
      'cafe_hub_has_secondaries',
      'till_refused',
      'hub_unreachable',
      'not_a_till_code',
      'cafe_menu_file_invalid',
      'hub_mismatch',
      'secure_refused',
    ],
    title: {
      fr: "Café à plusieurs caisses : commande d'une autre caisse, association, menu",
      en: "Café with several tills: another till's order, pairing, menu",
      ar: 'مقهى بعدة صناديق: طلب صندوق آخر، الربط، القائمة',
    },
    fix: {
      fr: "Chaque commande est détenue par une seule caisse, que montre un badge comme « Caisse T2 » : **Reprendre ici** la fait passer sur celle-ci. Si l'autre caisse ne répond pas, encaissez la commande sur elle. Une commande qui vient de changer, ou dont un ticket est en route, se reprend quelques secondes plus tard. Pour associer une caisse, prenez le code de **Associer une caisse**, et non de « Associer un écran », sur la caisse principale, celle qui pilote l'écran cuisine ; les deux doivent être sur le même Wi-Fi et du même magasin, quatre caisses au plus. Une caisse principale ne peut pas arrêter son écran cuisine tant que des caisses lui sont associées : touchez d'abord **Dissocier**. Un fichier de menu refusé a été modifié, vient d'un autre commerce ou contient une valeur que le catalogue refuse : exportez-le de nouveau depuis sa caisse d'origine. Le message « liaison refusée » veut dire que l'appareil à cette adresse n'a pas la clé de la caisse principale (une autre caisse, ou un imposteur) : vérifiez l'adresse sur la caisse principale et mettez toutes les caisses à jour. « Chiffrement refusé » veut dire que la caisse principale exige le chiffrement : associez cette caisse de nouveau.",
      en: "Each order is held by one till, shown by a badge such as “Till T2”: **Take over here** moves it to this one. If the other till doesn't answer, charge the order there. An order that has just changed, or has a ticket on its way, can be taken over a few seconds later. To pair a till, use the code of **Pair a till**, not of “Pair a screen”, on the main till, the one that drives the kitchen screen; both must be on the same Wi-Fi and in the same shop, four tills at most. A main till can't turn its kitchen screen off while tills are paired with it: tap **Unpair** first. A refused menu file was altered, comes from another business or holds a value that the catalogue refuses: export it again from the till it came from. The message “link refused” means that the device at that address lacks the main till's key (another till, or an impostor): check the address on the main till and update every till. “Encryption refused” means that the main till requires encryption: pair this till again.",
      ar: 'كل طلب يحمله صندوق واحد، تبيّنه شارة مثل «الصندوق T2»: زر **الاستئناف هنا** ينقله إلى هذا الصندوق. إذا لم يجب الصندوق الآخر، فحصّل الطلب عليه. الطلب الذي تغيّر للتو، أو له تذكرة في الطريق، يمكن استئنافه بعد ثوانٍ. لربط صندوق، استعمل رمز **ربط صندوق**، لا رمز «ربط شاشة»، على الصندوق الرئيسي الذي يشغّل شاشة المطبخ؛ ويجب أن يكونا على شبكة Wi-Fi نفسها ومن المتجر نفسه، وأربعة صناديق على الأكثر. لا يمكن للصندوق الرئيسي إيقاف شاشة مطبخه ما دامت صناديق مربوطة به: المس **إلغاء الربط** أولًا. ملف القائمة المرفوض عُدّل، أو يخص نشاطًا تجاريًا آخر، أو يحمل قيمة يرفضها الكتالوج: صدّره من جديد من صندوقه الأصلي. «رُفض الربط» تعني أن الجهاز الذي في هذا العنوان لا يملك مفتاح الصندوق الرئيسي (صندوق آخر أو منتحل): تحقق من العنوان على الصندوق الرئيسي وحدّث كل الصناديق. «رُفض التشفير» تعني أن الصندوق الرئيسي يشترط التشفير: اربط هذا الصندوق من جديد.',
    },
  },
  {
    id: 'cafe-menu-web',
    codes: ['cafe_menu_cloud_managed'],
    title: {
      fr: 'Café : le menu ne se modifie pas sur la caisse (géré depuis le web)',
      en: "Café: the menu can't be edited on the till (managed online)",
      ar: 'المقهى: القائمة لا تُعدَّل على الصندوق (تُدار من الويب)',
    },
    fix: {
      fr: "Quand le menu est géré depuis le web, les options, les formules, les réglages café des produits et les postes des catégories se modifient et se publient sur le tableau de bord en ligne, dans « Café › Menu café ». Une caisse ne prend une nouvelle version que si aucune commande n'est en cours : si sa carte **Menu café** annonce une nouvelle version en attente, videz ou encaissez le ticket ouvert. Les articles épuisés, les postes, les imprimantes et les recettes se règlent toujours sur la caisse. Le message « clé du cloud absente » veut dire que la caisse ne peut pas vérifier le menu du web et garde le sien : contactez {brand}. Sur le tableau de bord, « Revenir au menu des caisses » rend la modification aux caisses.",
      en: "When the menu is managed online, options, combos, the café settings of products and the stations of categories are edited and published on the online dashboard, under “Café › Café menu”. A till takes a new version only when no order is in progress: if its **Café menu** card says that a new version is waiting, clear or charge the open receipt. Sold-out marks, stations, printers and recipes are still set on the till. The message “cloud key missing” means that the till can't verify the online menu and keeps its own: contact {brand}. On the dashboard, “Go back to the tills' menu” hands editing back to the tills.",
      ar: 'عندما تُدار القائمة من الويب، تُعدَّل الخيارات والوجبات وإعدادات المقهى للمنتجات ومراكز الفئات وتُنشر في لوحة القيادة عبر الإنترنت، في «المقهى › قائمة المقهى». لا يأخذ الصندوق نسخة جديدة إلا حين لا يكون أي طلب جاريًا: إذا أعلنت بطاقة **قائمة المقهى** عن نسخة جديدة في الانتظار، فأفرغ الوصل المفتوح أو حصّله. الأصناف النافدة والمراكز والطابعات والوصفات تُضبط دائمًا على الصندوق. «مفتاح السحابة غير موجود» تعني أن الصندوق لا يستطيع التحقق من قائمة الويب فيحتفظ بقائمته: اتصل بـ{brand}. في لوحة القيادة، يعيد خيار «العودة إلى قائمة الصناديق» التعديل إلى الصناديق.',
    },
  },
  {
    id: 'cafe-cuisine',
    codes: [
      'kitchen_ticket_use_cafe_actions',
      'kitchen_ticket_not_found',
      'kitchen_ticket_superseded',
      'kitchen_station_not_configured',
    ],
    title: {
      fr: 'Café : ticket cuisine non imprimé ou poste sans imprimante',
      en: 'Café: kitchen ticket not printed or station without a printer',
      ar: 'المقهى: تذكرة مطبخ لم تُطبع أو مركز دون طابعة',
    },
    fix: {
      fr: "La commande est toujours enregistrée, même si l'imprimante de la cuisine ou du bar ne répond pas. Tant que la cuisine attend un ticket, il ne s'annule pas depuis « Impression en attente », mais se règle depuis l'alerte cuisine ou l'écran de la commande : **Imprimer à la caisse** s'il y a une imprimante de tickets, **Afficher** pour le lire à l'écran, ou **Déjà reçu en cuisine**. Si l'alerte dit « non configurée », le poste n'a pas d'imprimante : un gérant lui en donne une dans **Reçus et impression › Postes cuisine**. Un ticket remplacé appartient à une ancienne version de la commande : il n'y a rien à faire.",
      en: "The order is always saved, even when the kitchen or bar printer doesn't answer. While the kitchen is waiting for a ticket, it can't be cancelled from “Waiting to print”, but is settled from the kitchen alert or the order's screen: **Print at the till** if there is a receipt printer, **Show** to read it on the screen, or **Already received in the kitchen**. If the alert says “not set up”, the station has no printer: a manager gives it one under **Receipts and printing › Kitchen stations**. A replaced ticket belongs to an older version of the order: there is nothing to do.",
      ar: 'يُحفظ الطلب دائمًا، حتى إذا لم تستجب طابعة المطبخ أو البار. ما دام المطبخ ينتظر التذكرة، فلا تُلغى من «طباعة في الانتظار»، بل تُعالَج من تنبيه المطبخ أو من شاشة الطلب: **الطباعة في الصندوق** إذا وُجدت طابعة وصولات، أو **عرض** لقراءتها على الشاشة، أو **استُلم في المطبخ**. إذا كتب التنبيه «غير مضبوط»، فالمركز لا طابعة له: يحددها له مسير في **الوصولات والطباعة › مراكز المطبخ**. التذكرة المستبدلة تخص نسخة أقدم من الطلب: لا شيء تفعله.',
    },
  },
  {
    id: 'cafe-cloture',
    codes: ['cafe_open_orders'],
    title: {
      fr: 'Clôture avec des commandes non payées',
      en: 'Closing with unpaid orders',
      ar: 'الإغلاق مع طلبات غير مدفوعة',
    },
    fix: {
      fr: "La caisse donne les numéros des commandes parties en cuisine et pas encore payées. Encaissez-les ou annulez-les dans **Commandes** avant de clôturer, ou touchez **Clôturer quand même**. Elles restent alors ouvertes et s'encaissent une fois la session suivante ouverte : leur paiement compte dans cette nouvelle session.",
      en: "The till lists the numbers of the orders that went to the kitchen and aren't paid yet. Charge or cancel them in **Orders** before closing, or tap **Close anyway**. They then stay open and are charged once the next shift is open: their payment counts in that new shift.",
      ar: 'يعرض الصندوق أرقام الطلبات التي أُرسلت إلى المطبخ ولم تُدفع بعد. حصّلها أو ألغها في **الطلبات** قبل الإغلاق، أو المس **الإغلاق رغم ذلك**. تبقى حينها مفتوحة وتُحصَّل بعد فتح الجلسة التالية: ويُحتسب أداؤها في تلك الجلسة الجديدة.',
    },
  },
  {
    id: 'cafe-menu',
    codes: ['combo_invalid', 'modifier_group_invalid'],
    title: {
      fr: "Café : formule ou groupe d'options refusé",
      en: 'Café: combo or option group refused',
      ar: 'المقهى: وجبة أو مجموعة خيارات مرفوضة',
    },
    fix: {
      fr: "Dans **Catalogue › Options**, un groupe d'options a un nom qu'aucun autre groupe ne porte, un maximum d'au moins 1 qui n'est pas inférieur à son minimum, pas plus d'options par défaut que ce maximum, et des suppléments de zéro ou plus, ou négatifs pour une réduction. Dans **Catalogue › Formules**, une formule a un nom, un prix et au moins une étape ; chaque choix est un produit actif, vendu à la pièce, au prix TTC. Corrigez le champ signalé, puis enregistrez.",
      en: "Under **Catalogue › Options**, an option group has a name that no other group has, a maximum of at least 1 that isn't below its minimum, no more default options than that maximum, and extras of zero or more, or negative for a reduction. Under **Catalogue › Combos**, a combo has a name, a price and at least one step; each choice is an active product, sold by the piece and priced tax included. Correct the flagged field, then save.",
      ar: 'في **المنتجات › الخيارات**، لمجموعة الخيارات اسم لا تحمله مجموعة أخرى، وحد أقصى لا يقل عن 1 ولا عن حدها الأدنى، وخيارات افتراضية لا تتجاوز هذا الحد الأقصى، وزيادات تساوي صفرًا أو أكثر، أو سالبة للتخفيض. في **المنتجات › الوجبات**، للوجبة اسم وثمن وخطوة واحدة على الأقل؛ وكل اختيار منتج نشط يُباع بالقطعة وبثمن شامل الرسوم. صحّح الحقل المشار إليه ثم احفظ.',
    },
  },
  {
    id: 'depenses-comptes',
    codes: ['expense_not_found', 'money_account_not_found', 'expense_state'],
    title: {
      fr: 'Dépense ou compte : opération refusée',
      en: 'Expense or account: operation refused',
      ar: 'مصروف أو حساب: عملية مرفوضة',
    },
    fix: {
      fr: "Dans **Dépenses et comptes**, aucun compte ne peut passer sous zéro : alimentez-le d'abord par un dépôt ou un virement. Une dépense payée par le tiroir demande une caisse ouverte, et ne s'annule que jusqu'à la clôture de cette session, puisque la clôture l'a comptée. Une catégorie ou un compte archivé ne sert plus tant qu'il n'est pas réactivé. Une dépense annulée ne s'annule pas une seconde fois. Si une dépense ou un compte est introuvable, actualisez la page.",
      en: "In **Expenses and accounts**, no account can go below zero: fund it first with a deposit or a transfer. An expense paid from the drawer needs an open shift, and can be cancelled only until that shift closes, since the close has counted it. An archived category or account can't be used until it is reactivated. A cancelled expense can't be cancelled again. If an expense or an account can't be found, refresh the page.",
      ar: 'في **المصاريف والحسابات**، لا يمكن أن ينزل أي حساب تحت الصفر: موّله أولًا بإيداع أو تحويل. المصروف المؤدّى من الدرج يتطلب صندوقًا مفتوحًا، ولا يُلغى إلا قبل إغلاق تلك الجلسة، لأن الإغلاق يحتسبه. الفئة أو الحساب المؤرشف لا يُستعمل حتى يُعاد تفعيله. المصروف الملغى لا يُلغى مرة ثانية. إذا تعذّر العثور على مصروف أو حساب، فحدّث الصفحة.',
    },
  },
];
