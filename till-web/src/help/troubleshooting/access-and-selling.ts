import type { TroubleshootingEntry } from './entry.ts';

/** Signing in, rights, the shift, payment, returns and credit. */
export const ACCESS_AND_SELLING: readonly TroubleshootingEntry[] = [
  {
    id: 'logiciel',
    codes: ['server_unreachable'],
    title: {
      fr: 'La caisse ne répond plus',
      en: "The till isn't responding",
      ar: 'الصندوق لا يستجيب',
    },
    fix: {
      fr: "Le logiciel de caisse de cet ordinateur est arrêté ou en train de redémarrer. **Quittez puis relancez** l'application {tillProduct}. Vous pouvez refaire sans crainte une vente interrompue : la caisse ne l'enregistre qu'une fois. Si le message reste, redémarrez l'ordinateur, puis contactez l'assistance.",
      en: 'The till software on this computer has stopped or is restarting. **Quit and restart** the {tillProduct} application. It is safe to repeat an interrupted sale: the till records it only once. If the message stays, restart the computer, then contact support.',
      ar: 'برنامج الصندوق على هذا الحاسوب متوقف أو يُعاد تشغيله. **أغلق ثم شغّل من جديد** تطبيق {tillProduct}. يمكنك إعادة عملية بيع انقطعت دون قلق: الصندوق لا يسجلها إلا مرة واحدة. إذا بقيت الرسالة، أعد تشغيل الحاسوب ثم اتصل بالدعم.',
    },
  },
  {
    id: 'trop-de-demandes',
    codes: ['rate_limited'],
    title: {
      fr: 'Trop de demandes depuis cette connexion',
      en: 'Too many requests from this connection',
      ar: 'طلبات كثيرة جدًا من هذا الاتصال',
    },
    fix: {
      fr: "Le serveur de la démonstration publique sur internet limite les actions par connexion, pour qu'un seul visiteur ne puisse pas le surcharger. L'action refusée n'a **pas** été enregistrée : refaites-la après quelques secondes, une vente ne compte toujours qu'une fois. Beaucoup d'onglets ouverts ou des exports coup sur coup déclenchent la limite : fermez les onglets inutiles. La caisse d'un magasin ne limite pas vos actions : le message n'y concerne que les codes demandés au serveur. Attendez alors quelques minutes.",
      en: "The server of the public demo on the internet limits the actions of each connection, so that no single visitor can overload it. The refused action was **not** recorded: repeat it after a few seconds, a sale still counts only once. Many open tabs or exports in quick succession set the limit off: close the tabs you don't need. A shop's till does not limit your actions: there the message only concerns codes requested from the server. In that case, wait a few minutes.",
      ar: 'خادم العرض التجريبي العام على الإنترنت يحدّ من العمليات لكل اتصال، حتى لا يُثقله زائر واحد. العملية المرفوضة **لم** تُسجَّل: أعدها بعد ثوانٍ، والبيع لا يُحتسب إلا مرة واحدة. كثرة علامات التبويب المفتوحة أو توالي عمليات التصدير يفعّل هذا الحد: أغلق ما لا تحتاجه منها. صندوق المتجر لا يحدّ من عملياتك: الرسالة فيه لا تخص إلا الرموز المطلوبة من الخادم. انتظر حينها بضع دقائق.',
    },
  },
  {
    id: 'session',
    codes: ['session_invalid'],
    title: {
      fr: 'La session a expiré',
      en: 'Your session has expired',
      ar: 'انتهت صلاحية الجلسة',
    },
    fix: {
      fr: "Une session dure 12 heures au plus, et se termine aussi quand on change d'utilisateur. Reconnectez-vous avec votre code PIN pour reprendre : le ticket en cours est conservé.",
      en: 'A session lasts 12 hours at most, and also ends when the user is changed. Sign in again with your PIN to carry on: the current receipt is kept.',
      ar: 'تدوم الجلسة 12 ساعة على الأكثر، وتنتهي أيضًا عند تغيير المستخدم. سجّل الدخول من جديد برمزك السري لتتابع: الوصل الجاري يبقى محفوظًا.',
    },
  },
  {
    id: 'pin',
    codes: ['wrong_pin', 'account_locked'],
    title: {
      fr: 'Code PIN refusé ou compte verrouillé',
      en: 'PIN refused or account locked',
      ar: 'رمز سري مرفوض أو حساب مقفل',
    },
    fix: {
      fr: "Après 5 codes PIN faux, le compte est verrouillé 5 minutes : attendez, puis réessayez. Aucun écran ne montre un code PIN. S'il est oublié, un gérant ou le propriétaire le remplace dans **Équipe › Nouveau PIN**, ce qui déverrouille aussitôt le compte. Pour remplacer celui d'un gérant ou du propriétaire, la personne qui le fait donne son propre code PIN et son code d'authentification. Chaque caisse du magasin accepte le nouveau code dès sa prochaine synchronisation. Pour changer le vôtre, ouvrez le menu en haut à droite, puis **Changer mon code PIN**.",
      en: "After 5 wrong PINs the account is locked for 5 minutes: wait, then try again. No screen ever shows a PIN. If it is forgotten, a manager or the owner replaces it under **Team › New PIN**, which unlocks the account at once. To replace a manager's or the owner's PIN, whoever does it gives their own PIN and authenticator code. Each till of the shop accepts the new PIN from its next sync. To change your own, open the menu at the top right, then **Change my PIN**.",
      ar: 'بعد 5 رموز سرية خاطئة يُقفل الحساب 5 دقائق: انتظر ثم أعد المحاولة. لا تعرض أي شاشة الرمز السري. إذا نُسي، يستبدله مسير أو المالك من **الفريق › رمز سري جديد**، فيُفتح الحساب فورًا. لاستبدال رمز مسير أو المالك، يُدخل من يقوم بذلك رمزه السري ورمز المصادقة الخاص به. يقبل كل صندوق في المتجر الرمز الجديد ابتداءً من مزامنته التالية. لتغيير رمزك، افتح القائمة في أعلى الشاشة ثم **تغيير رمزي السري**.',
    },
  },
  {
    id: 'pin-gestion',
    codes: ['step_up_required', 'invalid_pin_format'],
    title: {
      fr: 'Nouveau code PIN refusé',
      en: 'New PIN refused',
      ar: 'الرمز السري الجديد مرفوض',
    },
    fix: {
      fr: "Un code PIN compte 4 à 8 chiffres. Pour en donner un nouveau à un gérant ou au propriétaire, confirmez avec **votre** code PIN et votre code d'authentification à 6 chiffres, pas ceux de la personne qui le reçoit. Un code faux compte parmi vos 5 essais. Seul un propriétaire peut changer le code PIN d'un autre propriétaire.",
      en: "A PIN has 4 to 8 digits. To give a manager or the owner a new one, confirm with **your** PIN and your 6-digit authenticator code, not those of the person who receives it. A wrong code counts against your 5 attempts. Only an owner can change another owner's PIN.",
      ar: 'يتكون الرمز السري من 4 إلى 8 أرقام. لمنح رمز جديد لمسير أو للمالك، أكّد برمزك السري **أنت** وبرمز مصادقتك المكوّن من 6 أرقام، لا برموز من سيتسلمه. الرمز الخاطئ يُحتسب من محاولاتك الـ5. لا يغيّر الرمز السري لمالك إلا مالك آخر.',
    },
  },
  {
    id: 'compte-equipe',
    codes: ['last_active_owner', 'self_staff_change'],
    title: {
      fr: 'Désactivation ou changement de rôle refusé',
      en: 'Deactivation or role change refused',
      ar: 'رفض التعطيل أو تغيير الدور',
    },
    fix: {
      fr: "Personne ne peut désactiver son propre compte ni changer son propre rôle : demandez à un autre gérant ou au propriétaire. Le magasin garde toujours au moins un propriétaire actif : ajoutez ou réactivez d'abord un autre propriétaire. Si deux caisses hors ligne ont désactivé chacune un propriétaire différent, le cloud garde le dernier propriétaire actif et le réactive sur la caisse concernée.",
      en: 'Nobody can deactivate their own account or change their own role: ask another manager or the owner. The shop always keeps at least one active owner: add or reactivate another owner first. If two offline tills each deactivated a different owner, the cloud keeps the last active owner and reactivates them on the till concerned.',
      ar: 'لا يمكن لأحد تعطيل حسابه أو تغيير دوره بنفسه: اطلب ذلك من مسير آخر أو من المالك. يحتفظ المتجر دائمًا بمالك نشط واحد على الأقل: أضف مالكًا آخر أو أعد تفعيله أولًا. إذا عطّل صندوقان دون إنترنت مالكَين مختلفين، تحتفظ السحابة بآخر مالك نشط وتعيد تفعيله على الصندوق المعني.',
    },
  },
  {
    id: 'roles-personnalises',
    codes: ['staff_role_beyond_yours', 'unknown_till_role', 'custom_role_needs_cashier'],
    title: {
      fr: 'Rôle personnalisé refusé',
      en: 'Custom role refused',
      ar: 'دور مخصص مرفوض',
    },
    fix: {
      fr: "Un rôle personnalisé ne se donne qu'à un compte de niveau caissier : passez d'abord le gérant ou le propriétaire en **Caissier**. Si votre rôle personnalisé gère les comptes de l'équipe, vous ne pouvez donner que des rôles dont vous avez tous les droits, et vous ne pouvez modifier ni les gérants ni le propriétaire : c'est le propriétaire qui le fait. Un rôle introuvable a été supprimé sur le tableau de bord en ligne, ou n'est pas encore arrivé sur cette caisse : rechargez la page après la prochaine synchronisation.",
      en: "A custom role only goes to an account at cashier level: set the manager or owner to **Cashier** first. If your custom role manages staff accounts, you can only give roles whose every permission you hold, and you can change neither managers nor the owner: the owner does that. A role that can't be found was deleted on the online dashboard, or hasn't reached this till yet: reload the page after the next sync.",
      ar: 'لا يُمنح الدور المخصص إلا لحساب من مستوى أمين الصندوق: حوّل المسير أو المالك أولًا إلى **أمين الصندوق**. إذا كان دورك المخصص يدير حسابات الفريق، فلا يمكنك منح إلا الأدوار التي تملك كل صلاحياتها، ولا يمكنك تعديل المسيرين ولا المالك: المالك هو من يفعل ذلك. الدور غير الموجود حُذف من لوحة القيادة عبر الإنترنت أو لم يصل بعد إلى هذا الصندوق: أعد تحميل الصفحة بعد المزامنة التالية.',
    },
  },
  {
    id: 'compte-demo',
    codes: ['demo_owner_locked'],
    title: {
      fr: 'Compte de démonstration public',
      en: 'Public demo account',
      ar: 'حساب العرض التجريبي العام',
    },
    fix: {
      fr: "La démonstration publique n'a qu'un compte, partagé par tous : « Propriétaire démo ». Son code PIN, sa double authentification, son rôle et son état sont figés, pour qu'un visiteur ne puisse pas bloquer les autres. Tant qu'il est public, tout ce qui agit au-delà de la caisse de démonstration est refusé aussi : créer, promouvoir ou réactiver un gérant ou un propriétaire, étendre son accès aux magasins, activer ou réinitialiser sa double authentification, réinitialiser son code PIN. De même pour les codes de l'espace propriétaire, la liaison d'une caisse, la création d'un magasin, l'adresse réseau d'une imprimante, le port de l'écran cuisine, les sauvegardes et les rapports de diagnostic. Vous pouvez toujours gérer les caissiers, le catalogue, les réglages et les packs. La caisse d'un magasin n'a jamais ce compte.",
      en: "The public demo has one account, shared by everybody: “Propriétaire démo”. Its PIN, two-step verification, role and status are frozen, so that one visitor can't lock the others out. While it is public, everything with an effect beyond the demo till is refused too: creating, promoting or reactivating a manager or an owner, extending their shop access, enabling or resetting their two-step verification, resetting their PIN. The same goes for codes for the owner's area, linking a till, creating a shop, a printer's network address, the kitchen screen's port, backups and diagnostic reports. You can still manage cashiers, the catalogue, settings and packs. A shop's own till never has this account.",
      ar: 'للعرض التجريبي العام حساب واحد يتقاسمه الجميع: «Propriétaire démo». رمزه السري وتحققه بخطوتين ودوره وحالته مجمّدة، حتى لا يمنع زائر الآخرين من الدخول. وما دام عامًا، يُرفض أيضًا كل ما يتعدى أثره صندوق العرض: إنشاء مسير أو مالك أو ترقيته أو إعادة تفعيله، وتوسيع ولوجه إلى المتاجر، وتفعيل تحققه بخطوتين أو إعادة ضبطه، وإعادة ضبط رمزه السري. وكذلك رموز فضاء المالك، وربط صندوق، وإنشاء متجر، وعنوان الطابعة على الشبكة، ومنفذ شاشة المطبخ، والنسخ الاحتياطية، وتقارير التشخيص. يمكنك دائمًا إدارة أمناء الصندوق والمنتجات والإعدادات والباقات. صندوق المتجر لا يحمل هذا الحساب أبدًا.',
    },
  },
  {
    id: 'mfa',
    codes: ['mfa_required', 'invalid_mfa_code', 'mfa_enrollment_required', 'mfa_mandatory'],
    title: {
      fr: "Code d'authentification (gérants et propriétaire)",
      en: 'Authenticator code (managers and owner)',
      ar: 'رمز المصادقة (المسيرون والمالك)',
    },
    fix: {
      fr: "Saisissez le code à 6 chiffres de votre application d'authentification, ou un code de secours. Chaque code ne sert qu'une fois : si vous venez de l'utiliser, attendez le suivant (30 secondes). Vérifiez que l'heure du téléphone est réglée automatiquement, et que celle de la caisse est juste. Si le téléphone est perdu et qu'il ne reste aucun code de secours, un autre gérant ou le propriétaire réinitialise votre double authentification depuis l'écran « Équipe ». Elle est obligatoire pour les gérants et le propriétaire, et ne peut pas être désactivée.",
      en: "Type the 6-digit code of your authenticator app, or a backup code. Each code works once: if you have just used it, wait for the next one (30 seconds). Check that the phone's clock is set automatically, and that the till shows the right time. If the phone is lost and no backup code is left, another manager or the owner resets your two-step verification from the “Team” screen. It is compulsory for managers and the owner, and can't be turned off.",
      ar: 'أدخل الرمز المكوّن من 6 أرقام من تطبيق المصادقة، أو أحد رموز الاحتياط. كل رمز يصلح مرة واحدة: إذا استعملته للتو فانتظر الرمز التالي (30 ثانية). تحقق من أن ساعة الهاتف تُضبط تلقائيًا، ومن أن ساعة الصندوق صحيحة. إذا ضاع الهاتف ولم يبق أي رمز احتياط، يعيد مسير آخر أو المالك ضبط تحققك بخطوتين من شاشة «الفريق». التحقق بخطوتين إلزامي للمسيرين وللمالك ولا يمكن تعطيله.',
    },
  },
  {
    id: 'droits',
    codes: ['permission_denied', 'staff_inactive', 'shift_close_not_allowed'],
    title: {
      fr: 'Action réservée ou compte désactivé',
      en: 'Restricted action or deactivated account',
      ar: 'عملية مقيّدة أو حساب معطّل',
    },
    fix: {
      fr: "Les remises, les changements de prix, les mouvements d'espèces, les plafonds et les réglages sont réservés aux gérants, au propriétaire et aux rôles personnalisés qui en ont le droit. Un rôle personnalisé peut aussi retirer des droits de caissier : réception de marchandise, ajustement du stock, comptage des numéros de série, tarifs clients, points fidélité. Adressez-vous à un gérant ou, pour un retour, touchez **Demander la validation**. Un compte désactivé ne se reconnecte qu'une fois réactivé par un gérant ou le propriétaire, dans **Équipe › Réactiver**. La caisse est clôturée par la personne qui l'a ouverte, ou par un gérant.",
      en: 'Discounts, price changes, cash movements, limits and settings are for managers, the owner and custom roles that grant them. A custom role can also take cashier permissions away: receiving goods, stock adjustment, counting serial numbers, customer prices, loyalty points. Turn to a manager or, for a return, tap **Ask for approval**. A deactivated account can only sign in again once a manager or the owner has reactivated it, under **Team › Reactivate**. A shift is closed by the person who opened it, or by a manager.',
      ar: 'التخفيضات وتغيير الأثمنة وحركات النقود والأسقف والإعدادات خاصة بالمسيرين والمالك والأدوار المخصصة التي تمنحها. وقد يسحب الدور المخصص أيضًا صلاحيات من أمين الصندوق: استلام البضاعة، وتسوية المخزون، وعدّ الأرقام التسلسلية، وتسعيرات الزبناء، ونقاط الوفاء. توجّه إلى مسير، أو المس **طلب المصادقة** إذا تعلق الأمر بمرتجع. الحساب المعطّل لا يدخل من جديد إلا بعد أن يعيد مسير أو المالك تفعيله من **الفريق › إعادة التفعيل**. يغلق الجلسةَ من فتحها، أو مسير.',
    },
  },
  {
    id: 'caisse-ouverte',
    codes: ['no_open_shift', 'shift_already_open', 'cash_payment_needs_open_shift'],
    title: {
      fr: 'Caisse fermée ou déjà ouverte',
      en: 'Shift closed or already open',
      ar: 'الصندوق مغلق أو مفتوح مسبقًا',
    },
    fix: {
      fr: "Pour vendre ou sortir des espèces du tiroir, la caisse doit être ouverte : allez dans « Session de caisse › Ouvrir la caisse » et saisissez le fond de caisse. Une caisse n'a qu'une session ouverte à la fois : clôturez la précédente avant d'ouvrir la suivante.",
      en: 'To sell or to take cash out of the drawer, a shift must be open: go to “Till shift › Open shift” and enter the opening float. A till has one open shift at a time: close the previous one before opening the next.',
      ar: 'للبيع أو لإخراج نقود من الدرج يجب أن يكون الصندوق مفتوحًا: اذهب إلى «جلسة الصندوق › فتح الصندوق» وأدخل الرصيد الافتتاحي. للصندوق جلسة مفتوحة واحدة في كل مرة: أغلق السابقة قبل فتح التالية.',
    },
  },
  {
    id: 'paiement',
    codes: ['tender_mismatch', 'empty_basket'],
    title: {
      fr: 'Le paiement ne correspond pas au ticket',
      en: "The payment doesn't match the receipt",
      ar: 'الأداء لا يطابق الوصل',
    },
    fix: {
      fr: 'Les paiements doivent faire exactement le total du ticket ; seules les espèces peuvent le dépasser, et le surplus est rendu en monnaie. Dans un paiement fractionné, vérifiez la part par carte et la part à crédit. Un ticket vide ne peut pas être encaissé.',
      en: "The payments must add up to exactly the receipt's total; only cash may exceed it, and the surplus is given back as change. In a split payment, check the card part and the credit part. An empty receipt can't be charged.",
      ar: 'يجب أن يساوي مجموع الأداءات مجموع الوصل تمامًا؛ النقد وحده يمكن أن يتجاوزه، ويُرجع الفائض للزبون. في الأداء المجزّأ، راجع حصة البطاقة وحصة الدين. لا يمكن تحصيل وصل فارغ.',
    },
  },
  {
    id: 'motifs',
    codes: [
      'override_reason_required',
      'discount_reason_required',
      'basket_discount_reason_required',
      'adjustment_reason_required',
      'over_receipt_reason_required',
      'return_reason_invalid',
    ],
    title: {
      fr: 'Un motif est obligatoire',
      en: 'A reason is required',
      ar: 'السبب إلزامي',
    },
    fix: {
      fr: "Il faut un motif écrit pour une remise, un changement de prix, une correction de solde, une réception supérieure à la commande et un retour dont le motif est « Autre ». Il est conservé dans le journal d'audit. Saisissez-le, puis validez de nouveau.",
      en: 'A written reason is needed for a discount, a price change, a balance correction, receiving more than was ordered and a return whose reason is “Other”. It is kept in the audit log. Type it, then confirm again.',
      ar: 'يلزم سبب مكتوب للتخفيض، وتغيير الثمن، وتصحيح الرصيد، واستلام أكثر مما طُلب، وللمرتجع الذي سببه «أخرى». يُحفظ السبب في سجل التدقيق. اكتبه ثم أكّد من جديد.',
    },
  },
  {
    id: 'cartons',
    codes: ['carton_conversion'],
    title: {
      fr: 'Quantité en cartons incohérente',
      en: "The quantity in cases doesn't add up",
      ar: 'كمية الكراتين غير متسقة',
    },
    fix: {
      fr: "Les quantités doivent tomber juste : total = cartons × unités par carton + unités en vrac. Vérifiez le nombre d'unités par carton du produit dans « Catalogue ».",
      en: "The quantities must add up: total = cases × units per case + loose units. Check the product's units per case in the “Catalogue”.",
      ar: 'يجب أن تتطابق الكميات: المجموع = الكراتين × الوحدات في الكرتون + الوحدات المفردة. راجع عدد الوحدات في كرتون المنتج في «المنتجات».',
    },
  },
  {
    id: 'retour',
    codes: ['return_line_not_found', 'return_allowance_exceeded', 'return_not_found', 'sale_not_found'],
    title: {
      fr: 'Retour impossible sur ce ticket',
      en: 'Return not possible on this receipt',
      ar: 'الإرجاع غير ممكن على هذا الوصل',
    },
    fix: {
      fr: "Seules les lignes de ce ticket peuvent être retournées, dans la limite de ce que les retours précédents ont laissé. Vérifiez le numéro du ticket dans « Ventes et retours ». Une vente d'une autre caisse ne figure pas dans cette liste : faites le retour sur la caisse qui l'a enregistrée, ou voyez « Retour d'un ticket fait sur une autre caisse ».",
      en: "Only lines of this receipt can be returned, and only up to what earlier returns have left. Check the receipt number in “Sales and returns”. A sale from another till isn't in that list: make the return on the till that recorded it, or see “Returning a receipt from another till”.",
      ar: 'لا تُرجع إلا أسطر هذا الوصل، وفي حدود ما تركته المرتجعات السابقة. تحقق من رقم الوصل في «المبيعات والمرتجعات». البيع الذي تم على صندوق آخر لا يظهر في هذه القائمة: أجرِ الإرجاع على الصندوق الذي سجله، أو راجع «إرجاع وصل من صندوق آخر».',
    },
  },
  {
    id: 'validation',
    codes: ['approval_required', 'approval_invalid', 'exchange_id_conflict'],
    title: {
      fr: 'Validation du gérant',
      en: 'Manager approval',
      ar: 'مصادقة المسير',
    },
    fix: {
      fr: "Un retour ou un échange préparé par un caissier doit être validé par un gérant sur la même caisse : touchez « Demander la validation ». La validation dure 5 minutes, ne sert qu'une fois et ne vaut que pour ce retour précis : si une quantité ou le motif change, redemandez-la. Un échange interrompu se recommence depuis le ticket.",
      en: "A return or an exchange prepared by a cashier needs a manager's approval on the same till: tap “Ask for approval”. An approval lasts 5 minutes, works once and covers exactly that return: if a quantity or the reason changes, ask again. An interrupted exchange is started again from the receipt.",
      ar: 'المرتجع أو الاستبدال الذي يحضّره أمين الصندوق يحتاج إلى مصادقة مسير على الصندوق نفسه: المس «طلب المصادقة». تدوم المصادقة 5 دقائق وتصلح مرة واحدة ولهذا المرتجع بعينه: إذا تغيّرت كمية أو السبب فاطلبها من جديد. الاستبدال الذي انقطع يُعاد انطلاقًا من الوصل.',
    },
  },
  {
    id: 'credit',
    codes: [
      'customer_required_for_credit',
      'no_credit_ceiling',
      'credit_ceiling_exceeded',
      'customer_inactive',
    ],
    title: {
      fr: 'Vente à crédit refusée',
      en: 'Credit sale refused',
      ar: 'البيع بالدين مرفوض',
    },
    fix: {
      fr: "Choisissez le client dans la fenêtre de paiement. Il n'y a pas de crédit sans plafond : un gérant le fixe dans « Clients et crédit › Plafond de crédit ». Si le plafond est atteint, le client rembourse d'abord une partie de son crédit, ou règle une partie de la vente autrement. Un client désactivé n'a pas droit au crédit.",
      en: 'Choose the customer in the payment window. There is no credit without a limit: a manager sets it under “Customers and credit › Credit limit”. When the limit is reached, the customer repays part of their credit first, or pays part of the sale another way. A deactivated customer gets no credit.',
      ar: 'اختر الزبون في نافذة الأداء. لا دين دون سقف: يحدده مسير في «الزبناء والكناش › سقف الائتمان». عند بلوغ السقف، يسدد الزبون أولًا جزءًا من دينه، أو يؤدي جزءًا من البيع بوسيلة أخرى. الزبون المعطّل لا يُمنح دينًا.',
    },
  },
];
