import type { TroubleshootingEntry } from './entry.ts';

/** Tablets and kitchen stations, recipes, table service. */
export const SCREENS_RECIPES_TABLES: readonly TroubleshootingEntry[] = [
  {
    id: 'ecran-client-tablette',
    codes: ['customer_display_lan_off'],
    title: {
      fr: "Écran client sur tablette : impossible d'associer la tablette",
      en: "Customer display on a tablet: can't pair the tablet",
      ar: 'شاشة الزبون على لوحة: تعذّر ربط اللوحة',
    },
    fix: {
      fr: "Un gérant active **Écran client sur tablette** dans **Reçus et impression › Écran client**, puis touche **Associer une tablette**. Sur la tablette, reliée au Wi-Fi de la caisse, scannez le code QR, ou ouvrez l'adresse affichée et saisissez le code ; confirmez ensuite sur la caisse le numéro qu'elle montre. Si la tablette affiche « Écran client désactivé sur la caisse », réactivez l'option. Si elle affiche « Caisse injoignable », vérifiez son Wi-Fi et que la caisse est en marche.",
      en: "A manager turns on **Customer display on a tablet** under **Receipts and printing › Customer display**, then taps **Pair a tablet**. On the tablet, connected to the till's Wi-Fi, scan the QR code, or open the address shown and enter the code; then confirm on the till the number that the tablet shows. If the tablet says “Customer screen turned off on the till”, turn the option on again. If it says “Can't reach the till”, check its Wi-Fi and that the till is running.",
      ar: 'يفعّل مسير **شاشة الزبون على لوحة** في **الوصولات والطباعة › شاشة الزبون**، ثم يلمس **ربط لوحة**. على اللوحة المتصلة بشبكة Wi-Fi الخاصة بالصندوق، امسح رمز QR، أو افتح العنوان المعروض وأدخل الرمز؛ ثم أكّد على الصندوق الرقم الذي تعرضه. إذا عرضت اللوحة «شاشة الزبون معطّلة على الصندوق» فأعد تفعيل الخيار. وإذا عرضت «تعذّر الاتصال بالصندوق» فتحقق من اتصالها بالشبكة ومن أن الصندوق مشغّل.',
    },
  },
  {
    id: 'ecran-cuisine',
    codes: [
      'kds_disabled',
      'pairing_code_invalid',
      'kds_screen_not_found',
      'kds_screen_not_pending',
      'screen_unauthorized',
      'screen_pending',
      'too_many_requests',
    ],
    title: {
      fr: 'Écran cuisine : association refusée, écran révoqué ou en attente',
      en: 'Kitchen screen: pairing refused, screen revoked or waiting',
      ar: 'شاشة المطبخ: ربط مرفوض، شاشة ملغاة أو في الانتظار',
    },
    fix: {
      fr: "L'écran cuisine demande le pack café et s'active dans **Reçus et impression › Écran cuisine**. Touchez **Associer un écran** sur la caisse ; sur la tablette, reliée au même Wi-Fi, scannez le code QR, ou ouvrez l'adresse affichée et saisissez le code, valable 5 minutes et une seule fois. Sur la caisse, vérifiez ensuite le numéro de la tablette et touchez **Confirmer** dans les 2 minutes, ou **Refuser**. Un code faux ou expiré est rejeté : demandez-en un nouveau et, après plusieurs échecs, attendez une minute. Un écran révoqué ou refusé revient au formulaire d'association. Les échanges sont chiffrés et le code ne circule jamais sur le Wi-Fi ; « Mettez à jour toutes les caisses » signale une caisse trop ancienne. Une tablette associée auparavant passe au chiffrement à son prochain démarrage, et la caisse lui donne le badge **Chiffré**. Si l'adresse de la caisse change, une tablette allumée la retrouve seule (« recherche sur le réseau ») ; une tablette qui était éteinte s'associe de nouveau par le code QR. Si la caisse signale un réseau « Public » sous Windows, passez le réseau en « Privé ».",
      en: "The kitchen screen needs the café pack and is turned on under **Receipts and printing › Kitchen screen**. Tap **Pair a screen** on the till; on the tablet, connected to the same Wi-Fi, scan the QR code, or open the address shown and enter the code, which is valid for 5 minutes and works once. On the till, then check the tablet's number and tap **Confirm** within 2 minutes, or **Refuse**. A wrong or expired code is rejected: ask for a new one and, after several failures, wait a minute. A revoked or refused screen goes back to the pairing form. Traffic is encrypted and the code never travels over the Wi-Fi; “Update every till” points to an outdated till. A tablet paired earlier moves to encryption at its next start, and the till gives it the **Encrypted** badge. If the till's address changes, a running tablet finds it again by itself (“searching the network”); a tablet that was off is paired again by QR code. If the till reports a “Public” network on Windows, set the network to “Private”.",
      ar: 'تتطلب شاشة المطبخ باقة المقهى وتُفعَّل في **الوصولات والطباعة › شاشة المطبخ**. المس **ربط شاشة** على الصندوق؛ وعلى اللوحة المتصلة بشبكة Wi-Fi نفسها، امسح رمز QR، أو افتح العنوان المعروض وأدخل الرمز، وهو صالح 5 دقائق ولمرة واحدة. ثم تحقق على الصندوق من رقم اللوحة والمس **تأكيد** خلال دقيقتين، أو **رفض**. الرمز الخاطئ أو المنتهي يُرفض: اطلب رمزًا جديدًا، وبعد عدة محاولات فاشلة انتظر دقيقة. الشاشة الملغاة أو المرفوضة تعود إلى استمارة الربط. التبادل مشفّر والرمز لا يمر عبر الشبكة أبدًا؛ ورسالة «حدّث جميع الصناديق» تشير إلى صندوق قديم الإصدار. اللوحة المربوطة سابقًا تنتقل إلى التشفير عند تشغيلها التالي، ويمنحها الصندوق شارة **مشفّر**. إذا تغيّر عنوان الصندوق، تعثر عليه اللوحة المشغّلة وحدها («جارٍ البحث في الشبكة»)؛ أما اللوحة التي كانت مطفأة فتُربط من جديد برمز QR. إذا نبّه الصندوق إلى شبكة من نوع «عامة» في ويندوز، فاجعل الشبكة «خاصة».',
    },
  },
  {
    id: 'ecran-cuisine-commandes',
    codes: ['kds_card_changed', 'kds_card_cancelled', 'kds_card_not_ready', 'not_found'],
    title: {
      fr: 'Écran cuisine : commande changée, annulée ou introuvable',
      en: 'Kitchen screen: order changed, cancelled or not found',
      ar: 'شاشة المطبخ: طلب تغيّر أو أُلغي أو غير موجود',
    },
    fix: {
      fr: "La commande a été modifiée ou annulée pendant que vous touchiez l'écran. Il montre maintenant son état actuel : relisez-la avant de réessayer. Une commande annulée ne se prépare pas. « Rappeler » ne marche que pour une commande prête depuis moins d'une heure. Un ticket introuvable n'est pas, ou n'est plus, sur cet écran : il a été remplacé, ou appartient à un autre poste.",
      en: "The order was edited or cancelled while you were tapping the screen. It now shows the order's current state: look it over before trying again. A cancelled order isn't prepared. “Recall” works only on an order that became ready less than an hour ago. A ticket that can't be found is not, or no longer, on this screen: it was replaced, or belongs to another station.",
      ar: 'عُدّل الطلب أو أُلغي بينما كنت تلمس الشاشة. وهي تعرض الآن حالته الحالية: راجعه قبل إعادة المحاولة. الطلب الملغى لا يُحضَّر. زر «استرجاع» لا يعمل إلا لطلب صار جاهزًا منذ أقل من ساعة. التذكرة غير الموجودة ليست، أو لم تعد، على هذه الشاشة: استُبدلت، أو تخص مركزًا آخر.',
    },
  },
  {
    id: 'cuisine-caisse',
    codes: [
      'kitchen_station_on_screen',
      'kitchen_station_cancelled',
      'kitchen_ticket_undelivered',
      'kitchen_station_changed',
      'kitchen_station_not_found',
      'cafe_order_closed',
    ],
    title: {
      fr: 'Café : « Reçu », « Prêt » ou « Remis » refusé sur la caisse',
      en: 'Café: “Received”, “Ready” or “Handed over” refused on the till',
      ar: 'المقهى: رفض «استُلم» أو «جاهز» أو «سُلّم» على الصندوق',
    },
    fix: {
      fr: "À la caisse, « Reçu » et « Prêt » ne valent que pour les postes sur papier : un poste sur écran se traite sur son écran. Le ticket doit avoir été imprimé ; sinon, touchez d'abord « Déjà reçu en cuisine » ou « Imprimer à la caisse ». Si la commande a changé, la caisse montre la nouvelle version : relisez-la avant de toucher de nouveau « Prêt ». Une commande annulée ne se prépare pas et ne se remet pas.",
      en: 'On the till, “Received” and “Ready” apply only to paper stations: a screen station is worked on its screen. The ticket must have printed; if not, tap “Already received in the kitchen” or “Print at the till” first. If the order has changed, the till shows the new version: look it over before tapping “Ready” again. A cancelled order is neither prepared nor handed over.',
      ar: 'على الصندوق، لا يسري «استُلم» و«جاهز» إلا على المراكز الورقية: مركز الشاشة يُعالج على شاشته. يجب أن تكون التذكرة قد طُبعت؛ وإلا فالمس أولًا «استُلم في المطبخ» أو «الطباعة في الصندوق». إذا تغيّر الطلب، يعرض الصندوق النسخة الجديدة: راجعها قبل لمس «جاهز» من جديد. الطلب الملغى لا يُحضَّر ولا يُسلَّم.',
    },
  },
  {
    id: 'cafe-postes',
    codes: ['kitchen_station_invalid', 'kitchen_station_label_taken', 'kitchen_station_in_use'],
    title: {
      fr: 'Café : poste cuisine refusé (nom, repli, suppression)',
      en: 'Café: kitchen station refused (name, fallback, deletion)',
      ar: 'المقهى: مركز مطبخ مرفوض (الاسم، البديل، الحذف)',
    },
    fix: {
      fr: "Le nom imprimé d'un poste compte 24 caractères au plus et ne peut pas être celui d'un autre poste ; le nom arabe est facultatif. Le repli sur papier est l'imprimante de la caisse ou celle d'un autre poste actif. Il y a six postes au plus : supprimez-en un avant d'en ajouter un autre. Un poste ne se supprime pas tant qu'il sert, et la caisse dit à quoi : produits, catégories, options, poste par défaut, repli d'un autre poste, écran qui ne montre que lui, commandes non terminées. Changez ces réglages ou terminez les commandes, puis réessayez. Un poste supprimé garde son historique et se restaure dans **Reçus et impression › Postes cuisine**.",
      en: "A station's printed name has 24 characters at most and can't be that of another station; the Arabic name is optional. The paper fallback is the till's printer or that of another active station. There are six stations at most: delete one before adding another. A station can't be deleted while it is in use, and the till says by what: products, categories, options, the default station, another station's fallback, a screen that shows only this station, unfinished orders. Change those settings or finish the orders, then try again. A deleted station keeps its history and can be restored under **Receipts and printing › Kitchen stations**.",
      ar: 'اسم المركز المطبوع 24 حرفًا على الأكثر ولا يمكن أن يكون اسم مركز آخر؛ والاسم العربي اختياري. البديل الورقي هو طابعة الصندوق أو طابعة مركز نشط آخر. المراكز ستة على الأكثر: احذف واحدًا قبل إضافة آخر. لا يُحذف المركز ما دام مستعملًا، ويبيّن الصندوق أين: منتجات، فئات، خيارات، المركز الافتراضي، بديل مركز آخر، شاشة لا تعرض غيره، طلبات غير منتهية. غيّر هذه الإعدادات أو أنهِ الطلبات ثم أعد المحاولة. المركز المحذوف يحتفظ بسجله ويمكن استعادته في **الوصولات والطباعة › مراكز المطبخ**.',
    },
  },
  {
    id: 'cuisine-sms',
    codes: ['invalid_phone', 'notify_consent_required', 'notify_unavailable'],
    title: {
      fr: 'Café : numéro SMS refusé',
      en: 'Café: SMS number refused',
      ar: 'المقهى: رقم SMS مرفوض',
    },
    fix: {
      fr: "Il faut un numéro de mobile marocain : 06 ou 07 suivi de 8 chiffres, ou le même écrit avec +212 (+212 6… ou +212 7…). Cochez l'accord du client avant d'enregistrer. Si la caisse dit qu'aucun envoi de SMS n'est configuré, le bouton SMS n'est pas proposé sur cette caisse : prévenez le client de vive voix, ou par le tableau des commandes prêtes.",
      en: "The number must be a Moroccan mobile: 06 or 07 followed by 8 digits, or the same written with +212 (+212 6… or +212 7…). Tick the customer's consent before saving. If the till says that no SMS sending is set up, the SMS button isn't offered on this till: tell the customer aloud, or through the board of ready orders.",
      ar: 'يلزم رقم هاتف محمول مغربي: 06 أو 07 تتبعه 8 أرقام، أو الرقم نفسه مكتوبًا بـ\u200e+212 (على شكل \u200e+212\u00a06…\u200e أو \u200e+212\u00a07…\u200e). أشّر على موافقة الزبون قبل الحفظ. إذا قال الصندوق إن إرسال SMS غير مضبوط، فزر SMS غير متاح على هذا الصندوق: نادِ الزبون، أو أعلمه عبر لوحة الطلبات الجاهزة.',
    },
  },
  {
    id: 'recettes-saisie',
    codes: [
      'recipe_product_invalid',
      'recipe_ingredient_invalid',
      'recipe_quantity_invalid',
      'recipe_effect_invalid',
    ],
    title: {
      fr: "Recette refusée : produit, ingrédient, quantité ou effet d'option",
      en: 'Recipe refused: product, ingredient, quantity or option effect',
      ar: 'وصفة مرفوضة: المنتج أو المكوّن أو الكمية أو أثر الخيار',
    },
    fix: {
      fr: "Une recette appartient à un produit actif, vendu à la pièce, qui n'est ni suivi par lot ni lui-même un ingrédient. Chaque ligne porte un ingrédient différent, déclaré dans **Recettes et coûts › Ingrédients**, non retiré, sans lots ni recette à lui. Sa quantité est supérieure à 0 et va jusqu'à 1000 kg, L ou pièces. Un effet d'option désigne une option active du produit ; « Remplace » et « Multiplie » visent un ingrédient de la recette, et un facteur va de 0 à 10. Corrigez la ligne signalée, puis enregistrez de nouveau.",
      en: 'A recipe belongs to an active product, sold by the piece, that is neither batch-tracked nor an ingredient itself. Each line holds a different ingredient, declared under **Recipes and costs › Ingredients**, not removed, without batches or a recipe of its own. Its quantity is above 0 and up to 1000 kg, L or pieces. An option effect names an active option of the product; “Replace” and “Multiply” aim at an ingredient of the recipe, and a factor lies between 0 and 10. Correct the flagged line, then save again.',
      ar: 'الوصفة تخص منتجًا نشطًا يُباع بالقطعة، غير متتبَّع بالحصص وليس هو نفسه مكوّنًا. يحمل كل سطر مكوّنًا مختلفًا، مصرَّحًا به في **الوصفات والتكاليف › المكونات**، غير مسحوب، ودون حصص ولا وصفة خاصة به. كميته أكبر من 0 وتصل إلى 1000 كغ أو لتر أو قطعة. أثر الخيار يشير إلى خيار نشط للمنتج؛ و«يعوّض» و«يضاعف» يستهدفان مكوّنًا من الوصفة، والمعامل بين 0 و10. صحّح السطر المشار إليه ثم احفظ من جديد.',
    },
  },
  {
    id: 'recettes-conflit',
    codes: [
      'recipe_version_conflict',
      'recipe_request_conflict',
      'ingredient_request_conflict',
      'waste_request_conflict',
      'count_request_conflict',
    ],
    title: {
      fr: 'Recette, ingrédient, perte ou inventaire déjà enregistré autrement',
      en: 'Recipe, ingredient, waste or stock count already saved differently',
      ar: 'وصفة أو مكوّن أو ضياع أو جرد سبق حفظه بشكل مختلف',
    },
    fix: {
      fr: "Un autre écran a modifié la recette avant vous, ou la même opération a déjà été enregistrée avec un autre contenu, après une coupure du réseau par exemple. La fenêtre recharge la version enregistrée : relisez-la, refaites votre changement, puis enregistrez. Rien n'est enregistré deux fois.",
      en: 'Another screen changed the recipe before you, or the same operation was already saved with different content, after a network cut for example. The window reloads the saved version: look it over, make your change again, then save. Nothing is saved twice.',
      ar: 'عدّلت شاشة أخرى الوصفة قبلك، أو سبق حفظ العملية نفسها بمحتوى مختلف، بعد انقطاع الشبكة مثلًا. تعيد النافذة تحميل النسخة المحفوظة: راجعها وأعد تغييرك ثم احفظ. لا شيء يُحفظ مرتين.',
    },
  },
  {
    id: 'ingredients',
    codes: [
      'ingredient_in_use',
      'ingredient_lot_tracked',
      'ingredient_pack_invalid',
      'ingredient_sellable_invalid',
      'ingredient_not_sellable',
    ],
    title: {
      fr: 'Ingrédient : encore utilisé, suivi par lot, format ou vente refusés',
      en: 'Ingredient: still in use, batch-tracked, pack size or sale refused',
      ar: 'مكوّن: ما زال مستعملًا، متتبَّع بالحصص، عبوة أو بيع مرفوض',
    },
    fix: {
      fr: "Un ingrédient utilisé par une recette ou par l'effet par défaut d'une option ne peut pas être retiré : la liste de ses usages montre ce qu'il faut changer d'abord. Un produit suivi par lot ne peut pas devenir un ingrédient, et ni un ingrédient ni un produit à recette ne peut passer au suivi par lot. Un format d'achat a un nom de 1 à 40 caractères et un contenu supérieur à 0, jusqu'à 100 000 ; un ingrédient en a 8 au plus. Un ingrédient ne se vend à la caisse qu'avec la case « Aussi vendu à la caisse » cochée et un prix de vente.",
      en: "An ingredient used by a recipe or by an option's default effect can't be removed: the list of its uses shows what to change first. A batch-tracked product can't become an ingredient, and neither an ingredient nor a product with a recipe can switch to batch tracking. A purchase pack has a name of 1 to 40 characters and a content above 0, up to 100 000; an ingredient has 8 at most. An ingredient sells at the till only with “Also sold at the till” ticked and a selling price.",
      ar: 'المكوّن المستعمل في وصفة أو في الأثر الافتراضي لخيار لا يمكن سحبه: قائمة استعمالاته تبيّن ما يجب تغييره أولًا. المنتج المتتبَّع بالحصص لا يصير مكوّنًا، ولا يمكن لمكوّن ولا لمنتج له وصفة أن ينتقل إلى التتبع بالحصص. لعبوة الشراء اسم من 1 إلى 40 حرفًا ومحتوى أكبر من 0 وحتى 100 000؛ وللمكوّن 8 عبوات على الأكثر. لا يُباع المكوّن في الصندوق إلا بتأشير خانة «يُباع أيضًا في الصندوق» وتحديد ثمن بيع.',
    },
  },
  {
    id: 'ingredients-stock',
    codes: ['ingredient_count_required', 'waste_invalid', 'count_invalid', 'period_invalid'],
    title: {
      fr: 'Ingrédients : comptage, perte ou période refusés',
      en: 'Ingredients: count, waste or period refused',
      ar: 'المكونات: عدّ أو ضياع أو فترة مرفوضة',
    },
    fix: {
      fr: "Avec le pack café, les ingrédients se comptent sur la feuille d'inventaire de **Recettes et coûts**, et non par l'ajustement « Inventaire » de l'écran **Stock**, qui enregistre toujours les pertes et la casse. Une perte demande un motif et au moins une ligne, avec des quantités supérieures à 0 : 1000 au plus par ingrédient, 500 par produit. Un comptage va de 0 à 1 000 000 par ligne, avec une ligne par ingrédient et 200 lignes au plus. Une période va de sa date de début à sa date de fin, sur 366 jours au plus.",
      en: 'With the café pack, ingredients are counted on the count sheet of **Recipes and costs**, not with the “Stock count” adjustment of the **Stock** screen, which still records waste and breakage. Waste needs a reason and at least one line, with quantities above 0: at most 1000 per ingredient, 500 per product. A count takes 0 to 1 000 000 per line, with one line per ingredient and 200 lines at most. A period runs from its start date to its end date, over 366 days at most.',
      ar: 'مع باقة المقهى، تُعدّ المكونات في ورقة الجرد في **الوصفات والتكاليف**، لا بتسوية «جرد» في شاشة **المخزون**، التي تظل تسجل الضياع والكسر. يتطلب الضياع سببًا وسطرًا واحدًا على الأقل، بكميات أكبر من 0: على الأكثر 1000 لكل مكوّن و500 لكل منتج. يقبل العدّ من 0 إلى 1 000 000 في كل سطر، بسطر واحد لكل مكوّن و200 سطر على الأكثر. تمتد الفترة من تاريخ بدايتها إلى تاريخ نهايتها، على 366 يومًا على الأكثر.',
    },
  },
  {
    id: 'cafe-preparations',
    codes: [
      'preparation_invalid',
      'preparation_version_conflict',
      'production_invalid',
      'production_request_conflict',
    ],
    title: {
      fr: 'Préparation ou production refusée (sirops, cold brew)',
      en: 'Preparation or production refused (syrups, cold brew)',
      ar: 'تحضير أو إنتاج مرفوض (الشراب المركّز، القهوة الباردة)',
    },
    fix: {
      fr: "Une préparation est d'abord un ingrédient, par exemple un sirop de vanille compté en ml. Donnez-lui ensuite sa formule dans **Recettes et coûts › Préparations** : 1 à 30 ingrédients actifs, ni archivés ni suivis par lot, leurs quantités supérieures à 0 pour une fournée, et le rendement de la fournée. L'eau du robinet ne se saisit pas : le rendement en tient compte. Une préparation peut en contenir une autre, sur 3 niveaux au plus, mais jamais elle-même. « Formule à revoir » veut dire qu'un composant a changé d'unité ou a été retiré : corrigez la formule avant de produire. On produit de 0,5 à 20 fournées, par demies ; la quantité obtenue est positive et vaut au plus le double du rendement prévu. Si la formule a changé entre-temps, rechargez la page.",
      en: "A preparation starts as an ingredient, for example a vanilla syrup counted in ml. Then give it its formula under **Recipes and costs › Preparations**: 1 to 30 active ingredients, neither archived nor batch-tracked, their quantities above 0 for one batch, and the batch's yield. Tap water isn't entered: the yield accounts for it. A preparation can contain another one, down to 3 levels, but never itself. “Formula needs review” means that a component changed unit or was removed: correct the formula before producing. You produce 0.5 to 20 batches, by halves; the quantity obtained is positive and at most double the planned yield. If the formula has changed meanwhile, reload the page.",
      ar: 'التحضير مكوّن في البداية، مثل شراب الفانيليا المحسوب بالمليلتر. ثم حدد وصفته في **الوصفات والتكاليف › التحضيرات**: من 1 إلى 30 مكوّنًا نشطًا، غير مؤرشف ولا متتبَّع بالحصص، وكمياتها الأكبر من 0 لدفعة واحدة، ومردود الدفعة. ماء الصنبور لا يُدخل: المردود يحتسبه. يمكن أن يحتوي التحضير على تحضير آخر، حتى 3 مستويات، لكن لا يحتوي على نفسه أبدًا. «وصفة التحضير للمراجعة» تعني أن أحد المكونات تغيّرت وحدته أو سُحب: صحّح الوصفة قبل الإنتاج. يُنتَج من 0,5 إلى 20 دفعة، بالأنصاف؛ والكمية المحصّلة موجبة ولا تتجاوز ضعف المردود المتوقع. إذا تغيّرت الوصفة في الأثناء، فأعد تحميل الصفحة.',
    },
  },
  {
    id: 'photo-produit',
    codes: ['image_invalid', 'image_too_large', 'no_image'],
    title: {
      fr: 'Photo du produit refusée',
      en: 'Product photo refused',
      ar: 'صورة المنتج مرفوضة',
    },
    fix: {
      fr: "Ouvrez le produit dans **Catalogue**, puis touchez **Ajouter une photo** : JPEG, PNG ou WebP, jusqu'à 20 Mo, comme en font les téléphones. La caisse la recadre en carré et la réduit avant de l'envoyer. Si l'image est refusée, prenez une nouvelle photo ou faites-en une capture d'écran. Sans photo, le bouton du produit montre son nom et son prix.",
      en: "Open the product in the **Catalogue**, then tap **Add a photo**: JPEG, PNG or WebP, up to 20 MB, as phone cameras produce. The till crops it square and shrinks it before sending it. If the picture is refused, take a new photo or a screenshot of it. Without a photo, the product's button shows its name and price.",
      ar: 'افتح المنتج في **المنتجات** ثم المس **إضافة صورة**: JPEG أو PNG أو WebP، حتى 20 ميغابايت، كما تلتقطها الهواتف. يقصّها الصندوق مربعةً ويصغّرها قبل إرسالها. إذا رُفضت الصورة، التقط صورة جديدة أو خذ لقطة شاشة لها. دون صورة، يعرض زر المنتج اسمه وثمنه.',
    },
  },
  {
    id: 'options-epuisees',
    codes: ['cafe_option_sold_out', 'cafe_option_not_found'],
    title: {
      fr: 'Option épuisée ou introuvable',
      en: 'Option sold out or not found',
      ar: 'خيار نافد أو غير موجود',
    },
    fix: {
      fr: "L'option est épuisée aujourd'hui, le lait d'amande par exemple : choisissez-en une autre, ou remettez-la en vente dans « Mode épuisé › Options ». Une option introuvable a quitté le menu : rechargez la caisse.",
      en: "The option is sold out today, almond milk for example: choose another, or put it back on sale under “Sold-out mode › Options”. An option that can't be found has left the menu: reload the till.",
      ar: 'الخيار نافد اليوم، كحليب اللوز مثلًا: اختر غيره، أو أعده إلى البيع من «وضع النفاد › الخيارات». الخيار غير الموجود خرج من القائمة: أعد تحميل الصندوق.',
    },
  },
  {
    id: 'restaurant-pack',
    codes: [
      'restaurant_needs_cafe',
      'restaurant_pack_on',
      'restaurant_pack_busy',
      'restaurant_pack_disabled',
    ],
    title: {
      fr: 'Service à table désactivé ou impossible à activer / désactiver',
      en: "Table service turned off, or can't be turned on / off",
      ar: 'الخدمة على الطاولة معطّلة أو يتعذر تفعيلها / تعطيلها',
    },
    fix: {
      fr: "Le propriétaire ou un gérant active le service à table (plan de salle, une addition par table) dans **Reçus et impression › Service à table**, une fois activé le pack café, sur lequel il repose. Pour désactiver le pack café, désactivez d'abord le service à table. Celui-ci ne se désactive pas tant qu'une addition est ouverte à une table : encaissez-la ou annulez-la, puis réessayez. Le plan de salle est conservé après la désactivation.",
      en: "The owner or a manager turns table service on (the floor plan, a bill per table) under **Receipts and printing › Table service**, once the café pack, on which it rests, is on. To turn the café pack off, turn table service off first. Table service can't be turned off while a bill is open at a table: charge or cancel it, then try again. The floor plan is kept when it is turned off.",
      ar: 'يفعّل المالك أو مسير الخدمة على الطاولة (مخطط القاعة، حساب لكل طاولة) في **الوصولات والطباعة › الخدمة على الطاولة**، بعد تفعيل باقة المقهى التي تقوم عليها. لتعطيل باقة المقهى، عطّل الخدمة على الطاولة أولًا. ولا تُعطَّل هذه ما دام حساب مفتوحًا على طاولة: حصّله أو ألغه ثم أعد المحاولة. يبقى مخطط القاعة محفوظًا بعد التعطيل.',
    },
  },
  {
    id: 'restaurant-plan',
    codes: [
      'restaurant_area_not_found',
      'restaurant_table_not_found',
      'restaurant_table_label_taken',
      'restaurant_table_busy',
      'restaurant_area_not_empty',
      'restaurant_floor_invalid',
    ],
    title: {
      fr: 'Plan de salle : zone ou table refusée',
      en: 'Floor plan: area or table refused',
      ar: 'مخطط القاعة: منطقة أو طاولة مرفوضة',
    },
    fix: {
      fr: "Dans **Salle › Éditer le plan**, une table a un nom de 12 caractères au plus qu'aucune autre ne porte, 1 à 30 places, et un emplacement dans la grille qui ne chevauche aucune autre table. Une table dont l'addition est ouverte ne se supprime qu'après l'encaissement. Une zone qui a encore des tables ne se supprime pas : supprimez-les, ou déplacez-les par **Modifier › Zone**. Une zone ou une table qui « n'existe plus » vient d'être changée par une autre caisse ou un autre gérant : quittez l'éditeur, puis rouvrez-le.",
      en: "Under **Floor › Edit floor plan**, a table has a name of 12 characters at most that no other table has, 1 to 30 seats, and a place inside the grid that overlaps no other table. A table with an open bill can be deleted only after the bill is charged. An area that still has tables can't be deleted: delete them, or move them with **Edit › Area**. An area or a table that “no longer exists” was just changed by another till or another manager: leave the editor, then open it again.",
      ar: 'في **القاعة › تعديل المخطط**، للطاولة اسم من 12 حرفًا على الأكثر لا تحمله طاولة أخرى، ومن 1 إلى 30 مقعدًا، ومكان داخل الشبكة لا يتداخل مع طاولة أخرى. الطاولة التي لها حساب مفتوح لا تُحذف إلا بعد تحصيله. المنطقة التي ما زالت فيها طاولات لا تُحذف: احذفها، أو انقلها عبر **تعديل › منطقة**. المنطقة أو الطاولة التي «لم تعد موجودة» غيّرها للتو صندوق آخر أو مسير آخر: اخرج من المحرر ثم افتحه من جديد.',
    },
  },
  {
    id: 'restaurant-service',
    codes: [
      'restaurant_check_not_yours',
      'restaurant_course_locked',
      'restaurant_void_reason_required',
      'restaurant_covers_invalid',
      'restaurant_course_invalid',
      'restaurant_not_a_check',
      'restaurant_nothing_to_fire',
      'restaurant_server_not_found',
      'cafe_order_guests_paying',
    ],
    title: {
      fr: 'Service à table : addition refusée',
      en: 'Table service: bill refused',
      ar: 'الخدمة على الطاولة: حساب مرفوض',
    },
    fix: {
      fr: "Ouvrez la table depuis **Salle**, avec son nombre de couverts (1 à 99), avant d'ajouter des plats. Avec « Mes tables seulement », seul le serveur de la table ou un gérant peut la modifier, réclamer la suite, imprimer ou encaisser l'addition ; un gérant peut **Changer de serveur**. La suite d'un plat (entrée, plat, dessert) se choisit avant l'envoi et ne change plus une fois en cuisine. Retirer un article envoyé demande un motif : erreur de saisie, client qui a changé d'avis, plat refusé ou autre. Quand toutes les suites sont parties, il n'y a plus rien à réclamer. Une addition dont des convives ont payé leur part ne s'annule pas : dans l'encaissement, ouvrez **Diviser l'addition** et touchez **Annuler la dernière part** jusqu'à ce qu'il n'en reste plus, et rendez l'argent.",
      en: "Open the table from the **Floor**, with its number of covers (1 to 99), before adding dishes. With “My tables only”, only the table's waiter or a manager can change it, fire the next course, print or charge the bill; a manager can **Change waiter**. A dish's course (starter, main, dessert) is chosen before sending and no longer changes once it is in the kitchen. Removing a sent item takes a reason: wrong entry, customer changed their mind, dish sent back or other. Once all courses have gone, there is nothing left to fire. A bill of which guests have paid their share can't be cancelled: in the payment window, open **Split bill** and tap **Undo the last share** until none is left, and give the money back.",
      ar: 'افتح الطاولة من **القاعة**، مع عدد الأشخاص (من 1 إلى 99)، قبل إضافة الأطباق. مع «طاولاتي فقط»، لا يمكن إلا لنادل الطاولة أو لمسير تعديلها أو طلب الدفعة التالية أو طباعة الحساب أو تحصيله؛ ويمكن للمسير **تغيير النادل**. تُختار دفعة الطبق (المقبلات، الطبق الرئيسي، التحلية) قبل الإرسال ولا تتغير بعد وصوله إلى المطبخ. إزالة صنف مرسل تتطلب سببًا: خطأ في الإدخال، أو زبون غيّر رأيه، أو طبق مرفوض، أو غير ذلك. بعد إرسال كل الدفعات، لا يبقى شيء يُطلب. الحساب الذي دفع بعض الضيوف حصتهم منه لا يُلغى: في نافذة الأداء افتح **تقسيم الحساب** والمس **إلغاء الجزء الأخير** حتى لا يبقى أي جزء، وأعد المال.',
    },
  },
  {
    id: 'restaurant-operations',
    codes: [
      'restaurant_transfer_refused',
      'restaurant_comp_refused',
      'restaurant_line_comped',
      'restaurant_floor_managed_by_hub',
      'restaurant_join_open_checks',
    ],
    title: {
      fr: 'Service à table : déplacer, fusionner, séparer ou offrir refusé',
      en: 'Table service: move, merge, split or comp refused',
      ar: 'الخدمة على الطاولة: رفض النقل أو الدمج أو الفصل أو الإهداء',
    },
    fix: {
      fr: "Envoyez d'abord les changements en attente, puis ouvrez **Plus d'actions sur l'addition** : « Déplacer vers une autre table », « Fusionner avec une autre addition », « Transférer des articles », « Séparer l'addition » ou « Offrir un article ». Les deux additions doivent être ouvertes et détenues par cette caisse ; sinon, touchez **Reprendre ici** dans **Salle**. Avec « Mes tables seulement », elles doivent aussi être les vôtres, sauf pour un gérant. Les formules, les articles offerts, les lignes en promotion et les quantités qui ne se divisent pas juste se déplacent en entier ; la fusion déplace tout. Si une suite n'en est pas au même point sur les deux additions, réclamez-la d'abord. Offrir est réservé au propriétaire et aux gérants, avec un motif ; un article offert ne se modifie plus tant que l'offre n'est pas annulée, mais peut être retiré. Le plan de salle d'une caisse secondaire se modifie sur la caisse principale (T1). Une caisse ne rejoint une caisse principale qu'une fois ses additions encaissées ou fermées.",
      en: "First send the pending changes, then open **More actions on the bill**: “Move to another table”, “Merge with another bill”, “Transfer items”, “Split bill by item” or “Give an item free”. Both bills must be open and held by this till; if not, tap **Take over here** on the **Floor**. With “My tables only”, they must also be your own, unless you are a manager. Combos, items given free, lines on promotion and quantities that don't split evenly move whole; merging moves everything. If a course isn't at the same stage on both bills, fire it first. Giving an item free is for the owner and managers, with a reason; the item can't be changed until that is undone, but it can be removed. A secondary till's floor plan is edited on the main till (T1). A till joins a main till only once its table bills are charged or closed.",
      ar: 'أرسل أولًا التغييرات المعلّقة، ثم افتح **إجراءات أخرى على الحساب**: «نقل إلى طاولة أخرى» أو «دمج مع حساب آخر» أو «تحويل أصناف» أو «فصل الحساب» أو «إهداء صنف». يجب أن يكون الحسابان مفتوحين ويحملهما هذا الصندوق؛ وإلا فالمس **الاستئناف هنا** في **القاعة**. ومع «طاولاتي فقط» يجب أيضًا أن يكونا لك، إلا إذا كنت مسيرًا. الوجبات والأصناف المهداة والأسطر المشمولة بعرض والكميات التي لا تنقسم بالتساوي تُنقل كاملة؛ والدمج ينقل كل شيء. إذا لم تكن دفعة في المرحلة نفسها في الحسابين، فاطلبها أولًا. الإهداء خاص بالمالك والمسيرين، مع ذكر سبب؛ والصنف المهدى لا يُعدَّل حتى يُلغى الإهداء، لكن يمكن إزالته. مخطط قاعة الصندوق الثانوي يُعدَّل على الصندوق الرئيسي (T1). لا ينضم صندوق إلى صندوق رئيسي إلا بعد تحصيل حسابات طاولاته أو إغلاقها.',
    },
  },
];
