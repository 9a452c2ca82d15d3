import { markTranslatable } from '../language/translate.ts';

/** What the till says for each code by which the engine refuses a request. The help lists the same texts. */
export const ERROR_MESSAGES: ReadonlyMap<string, string> = new Map(
  Object.entries(
    markTranslatable({
      // Connection, sign-in, second factor, staff and roles.
      server_unreachable: "Le logiciel de caisse ne répond pas. Vérifiez qu'il est lancé sur ce poste.",
      rate_limited:
        "Trop de demandes depuis cette connexion : rien n'a été enregistré. Patientez quelques secondes puis réessayez.",
      session_invalid: 'Votre session a expiré. Reconnectez-vous.',
      wrong_pin: 'Code PIN incorrect.',
      account_locked: "Compte verrouillé après trop d'essais. Réessayez plus tard.",
      mfa_required: "Saisissez le code de votre application d'authentification.",
      invalid_mfa_code: "Code d'authentification incorrect.",
      owner_not_synced:
        'Le serveur ne connaît pas encore votre compte. Vérifiez la connexion internet, attendez la synchronisation puis réessayez.',
      owner_factor_required: 'Seul un propriétaire avec la double authentification peut obtenir ce code.',
      owner_factor_unavailable:
        'Le serveur ne peut pas vérifier votre code pour le moment. Contactez le support {brand}.',
      owner_factor_pending:
        'La double authentification de ce propriétaire vient de changer : par sécurité, elle servira à obtenir ce code dans 24 heures.',
      device_key_invalid:
        "Le serveur n'a pas reconnu la clé de sécurité de cette caisse. Vérifiez la date et l'heure de la caisse puis réessayez ; si cela continue, contactez le support {brand}.",
      device_key_conflict:
        "Une autre clé de sécurité est enregistrée pour cette caisse sur le serveur. Contactez immédiatement le support {brand} : l'accès de cette caisse a peut-être été détourné (ou une ancienne sauvegarde a été restaurée).",
      device_key_pending:
        "La clé de sécurité de cette caisse vient d'être enregistrée : par sécurité, elle servira à obtenir ce code dans 24 heures.",
      staff_secrets_elsewhere:
        'Ce compte appartient à un autre magasin : modifiez-le depuis une caisse de ce magasin ou depuis le tableau de bord en ligne.',
      mfa_enrollment_required: "Activez d'abord la double authentification.",
      permission_denied: 'Votre rôle ne permet pas cette action : demandez à un gérant ou au propriétaire.',
      shift_close_not_allowed: 'Seule la personne qui a ouvert la caisse, ou un gérant, peut la clôturer.',
      staff_inactive: 'Ce compte est désactivé.',
      step_up_required: "Confirmez avec votre code PIN et votre code d'authentification.",
      invalid_pin_format: 'Le code PIN doit comporter 4 à 8 chiffres.',
      last_active_owner: 'Le magasin doit garder au moins un propriétaire actif.',
      self_staff_change:
        'Vous ne pouvez pas désactiver votre propre compte ni changer votre rôle. Pour votre code PIN, utilisez « Changer mon code PIN ».',
      staff_role_beyond_yours:
        'Votre rôle ne vous permet pas de donner plus de droits que les vôtres, ni de gérer un gérant ou un propriétaire.',
      unknown_till_role:
        "Ce rôle n'existe plus sur cette caisse : il a peut-être été supprimé sur le tableau de bord. Actualisez la page.",
      custom_role_needs_cashier:
        'Un rôle personnalisé se donne à un compte de niveau caissier : le gérant et le propriétaire gardent leurs droits.',

      // Selling, shift, catalogue, printing and parked baskets.
      no_open_shift: 'Aucune caisse ouverte. Ouvrez la caisse avant de vendre.',
      shift_already_open: 'Une caisse est déjà ouverte sur ce poste.',
      tender_mismatch: 'Le paiement ne couvre pas le total.',
      override_reason_required: 'Indiquez le motif du changement de prix.',
      discount_reason_required: 'Indiquez le motif de la remise.',
      basket_discount_reason_required: 'Indiquez le motif de la remise sur le ticket.',
      carton_conversion: 'Quantité en cartons incohérente.',
      return_line_not_found: 'Cette ligne ne fait pas partie de la vente.',
      return_allowance_exceeded: 'Quantité supérieure à ce qui reste retournable.',
      customer_required_for_credit: 'Choisissez un client pour une vente à crédit.',
      no_credit_ceiling: "Ce client n'a pas de plafond de crédit. Le gérant doit en définir un.",
      credit_ceiling_exceeded: 'Plafond de crédit du client dépassé.',
      customer_inactive: 'Ce client est désactivé.',
      product_inactive: 'Produit archivé : il ne peut plus être vendu.',
      invalid_time_zone: 'Fuseau horaire inconnu.',
      currency_immutable:
        'La devise ne peut plus être modifiée : des ventes ont déjà été enregistrées dans cette devise.',
      product_not_found: 'Produit introuvable.',
      sale_not_found: 'Vente introuvable.',
      unknown_tax_category: 'Taux de TVA inconnu.',
      import_batch_already_posted: "Ce lot d'import a déjà été validé.",
      mfa_mandatory: 'La double authentification est obligatoire pour ce rôle.',
      invalid_value: 'Valeur invalide. Vérifiez les montants et quantités.',
      barcode_in_use: 'Ce code-barres ou code balance appartient déjà à un autre produit.',
      barcode_check_digit: "Étiquette illisible (clé de contrôle invalide) : rien n'a été ajouté. Rescannez.",
      variable_measure_label:
        'Étiquette de balance non reconnue : code article inconnu ou unité incompatible.',
      barcode_profile: "Profil d'étiquette invalide : vérifiez les positions.",
      missing_field: 'Un champ obligatoire est vide.',
      empty_basket: 'Le panier est vide.',
      printer_not_configured: "Aucune imprimante ticket n'est configurée sur ce poste.",
      printer_unreachable:
        "L'imprimante ne répond pas. Vérifiez qu'elle est allumée et branchée au réseau. La vente est bien enregistrée.",
      printer_timeout:
        "L'imprimante ne répond pas. Vérifiez qu'elle est allumée et branchée au réseau. La vente est bien enregistrée.",
      printer_connect_timeout:
        "L'imprimante ne répond pas. Vérifiez qu'elle est allumée et branchée au réseau. La vente est bien enregistrée.",
      printer_write_failed:
        "L'imprimante ne répond pas. Vérifiez qu'elle est allumée et branchée au réseau. La vente est bien enregistrée.",
      json_required: 'Requête refusée.',
      draft_not_found: 'Ce panier en attente est introuvable sur cette caisse.',
      draft_closed: 'Ce panier en attente a déjà été encaissé ou annulé.',
      adjustment_reason_required: 'Indiquez le motif de la correction.',
      print_job_not_found: "Ce ticket n'est plus dans la file d'impression.",
      invalid_range: 'Période invalide : la date de début doit précéder la date de fin.',
      unknown_export: 'Export inconnu.',

      // Diagnostics, cloud and storage.
      consent_required: "Cochez la case de consentement avant d'envoyer le diagnostic.",
      diagnostic_expired: 'Ce diagnostic a expiré : préparez-le à nouveau.',
      diagnostic_changed: 'Le contenu approuvé ne correspond plus : préparez le diagnostic à nouveau.',
      cloud_unreachable: 'Le serveur {brand} est injoignable. Réessayez quand la connexion revient.',
      cloud_error: 'Le serveur {brand} a répondu par une erreur. Réessayez plus tard.',
      return_reason_invalid: 'Motif de retour invalide ou incomplet.',
      storage_full:
        "Disque plein sur ce poste : l'opération n'a PAS été enregistrée. Libérez de l'espace puis recommencez.",

      // Lots, product families, data migration and sales import.
      lot_required: 'Ce produit est suivi par lot : indiquez le numéro de lot.',
      lot_not_found: "Ce lot n'existe pas pour ce produit.",
      lot_recalled: 'Lot rappelé : ce stock ne peut pas être vendu.',
      lot_expired: 'Ce lot est périmé : il ne peut pas être choisi pour la vente.',
      lot_expiry_mismatch: 'Ce lot a déjà une autre date de péremption.',
      variant_conflict: 'Une autre variante de cette famille a déjà ces caractéristiques.',
      family_not_found: 'Famille introuvable.',
      migration_mapping_incomplete: 'Des colonnes obligatoires ne sont pas associées',
      migration_batch_closed: 'Ce lot a déjà été validé ou abandonné.',
      migration_batch_not_found: 'Lot de migration introuvable.',
      sales_import_not_found: 'Import de ventes introuvable.',
      sales_import_closed: 'Cet import de ventes est déjà validé, abandonné ou supprimé.',
      sales_import_already_imported:
        "Ce fichier de ventes est déjà importé. Supprimez d'abord l'import existant pour le reprendre.",

      // Customer privacy.
      contact_consent_required: "Cochez l'accord du client avant d'enregistrer son téléphone.",
      anonymization_reason_required: "Ce client a un solde : indiquez le motif de l'anonymisation.",
      customer_anonymized: 'Ce client a été anonymisé : sa fiche ne peut plus être modifiée.',
      privacy_policy_invalid:
        'Politique de conservation invalide : les pièces comptables doivent être gardées au moins 10 ans.',
      confirmation_required: 'Tapez ANONYMISER pour confirmer cette action irréversible.',

      // Purchasing, sales documents and payments.
      purchasing_not_found: "Document d'achat introuvable.",
      sales_document_not_found: 'Facture, devis ou bon introuvable.',
      sale_already_invoiced:
        "Cette vente figure déjà sur une facture. Annulez d'abord cette facture pour en établir une nouvelle.",
      sales_document_state: 'Ce document ne peut plus être modifié ainsi (déjà annulé ou déjà converti).',
      purchase_order_state:
        "Ce bon de commande n'est pas dans le bon état pour cette action (déjà reçu, clôturé ou annulé ?).",
      over_receipt_reason_required: 'Vous recevez plus que commandé : indiquez un motif.',
      receipt_already_invoiced: 'Cette réception figure déjà sur une facture.',
      supplier_reference_taken: 'Cette facture de ce fournisseur est déjà enregistrée.',
      supplier_return_exceeds_receipt:
        'Quantité supérieure à ce que cette réception a apporté (retours déjà faits compris).',
      purchasing_id_conflict: 'Ces identifiants ont déjà servi pour un autre document. Recommencez.',
      cash_payment_needs_open_shift: "Un paiement en espèces sort du tiroir : ouvrez d'abord la caisse.",
      payment_reference_required: 'Indiquez la référence du virement ou du chèque (preuve du paiement).',
      exchange_id_conflict:
        "Ces identifiants ont déjà servi pour une autre opération. Recommencez l'échange.",

      // Approvals, returns, transfers and several tills.
      approval_required: 'Un gérant doit valider cette opération.',
      approval_invalid: "La validation du gérant n'est plus valable. Demandez-la à nouveau.",
      return_not_found: 'Retour introuvable.',
      staff_outlet_not_allowed: "Ce compte n'est pas autorisé dans ce magasin.",
      cross_till_return_requires_cloud:
        "Ce ticket vient d'une autre caisse : le retour demande une connexion internet. Faites-le sur la caisse d'origine ou réessayez une fois en ligne.",
      transfer_not_found: 'Transfert introuvable.',
      transfer_state:
        "Ce transfert n'est pas dans le bon état pour cette action (déjà envoyé, reçu, clôturé ou annulé ?).",
      transfer_id_conflict: 'Cet identifiant a déjà servi pour un autre transfert. Recommencez.',
      transfer_destination:
        'Destination impossible : choisissez un autre magasin ou une autre caisse que celle-ci.',
      transfer_requires_cloud:
        'Ce transfert est adressé à tout le magasin : sa réception demande une connexion internet (une seule caisse peut le réceptionner).',
      transfer_discrepancy_reason_required:
        "Ce qui est arrivé diffère de l'envoi (manquant, en plus ou abîmé) : indiquez le motif.",
      transfer_already_received: 'Une autre caisse a déjà réceptionné ce transfert.',
      transfer_wrong_destination: 'Ce transfert est adressé à une autre caisse ou à un autre magasin.',
      transfer_request_not_found:
        'Demande de transfert introuvable sur cette caisse : touchez « Actualiser » (internet nécessaire) pour la recevoir.',
      transfer_request_state:
        "Cette demande de transfert ne permet plus cette action (déjà satisfaite, refusée, annulée, un brouillon est déjà préparé, ou elle n'est pas adressée à ce magasin).",
      transfer_request_source: 'Choisissez un autre magasin que celui-ci pour la demande.',
      transfer_request_not_claimed:
        'Une autre caisse de ce magasin prépare déjà un transfert pour cette demande (ou la réservation a expiré) : touchez « Actualiser » et réessayez.',
      transfer_request_already_claimed:
        'Une autre caisse de ce magasin prépare déjà un transfert pour cette demande.',
      transfer_request_claim_required:
        'Préparer un transfert pour cette demande nécessite une connexion internet (la réservation se fait sur le serveur).',
      transfer_claim_released:
        "Le propriétaire a libéré la réception de ce transfert par cette caisse : connectez la caisse à internet puis réessayez (si une autre caisse l'a pris entre-temps, rien n'est à faire ici).",
      cross_till_return_not_allowed:
        "Ce ticket vient d'une autre caisse : retour possible, mais pas d'échange ici, ni de remboursement sur le carnet ou en points fidélité.",
      return_exceeds_remaining: 'Ces articles ont déjà été rendus (sur cette caisse ou une autre).',
      origin_till_not_synced:
        "La caisse qui a fait cette vente n'est pas synchronisée : faites le retour sur cette caisse-là.",
      same_till: 'Cette vente a été faite sur cette caisse : retrouvez-la dans « Ventes et retours ».',
      credit_allowance_insufficient:
        'La part du plafond de crédit de ce client réservée à cette caisse est épuisée. Connectez-vous à internet pour en obtenir davantage.',
      credit_ceiling_exhausted: "Le plafond de crédit de ce client est atteint sur l'ensemble des caisses.",

      // Loyalty, serial numbers and customer groups.
      loyalty_redeem_disabled:
        "Le paiement en points n'est pas activé sur cette caisse (Promotions et fidélité).",
      loyalty_customer_required:
        "Choisissez d'abord le client fidélité du ticket : ce sont ses points qui paient.",
      serial_required:
        'Ce produit est suivi par numéro de série : un numéro par article (la quantité est le nombre de numéros).',
      serial_invalid:
        'Numéro de série invalide. Un IMEI a 15 chiffres et son dernier chiffre de contrôle doit correspondre (un IMEI authentique se reçoit avec un motif : « IMEI non vérifié »).',
      imei_check_digit:
        'Le dernier chiffre de cet IMEI ne correspond pas : vérifiez la saisie, ou acceptez-le avec un motif (« IMEI non vérifié »).',
      imei_override_reason_required: 'Indiquez le motif pour accepter un IMEI non vérifié.',
      serial_duplicate: 'Le même numéro de série est saisi deux fois.',
      serial_not_in_stock:
        "Ce numéro de série n'est pas en stock sur cette caisse (déjà vendu, transféré, sorti du stock ou jamais reçu ici). Reçu sur une autre caisse du magasin ? Transférez-le vers cette caisse (Transferts).",
      serial_already_known:
        'Ce numéro de série est déjà en stock, en transit ou vendu : un appareil vendu revient par le retour de sa vente.',
      serial_not_on_sale: "Ce numéro n'a pas été vendu sur cette ligne, ou il a déjà été rendu (ou reçu).",
      serial_tracking:
        'Suivi par numéro de série impossible ici : réservé aux produits à la pièce et non suivis par lot, la garantie va avec le suivi, et un produit non suivi ne prend pas de numéro.',
      customer_group_pricing:
        'Un seul client par ticket : le client du tarif, du crédit et des points doit être le même. Les commandes café et restaurant gardent les prix du menu.',
      unknown_customer_group:
        "Ce groupe de clients n'est plus sur cette caisse : synchronisez, puis réessayez.",
      loyalty_points_insufficient:
        'Pas assez de points pour ce montant : réduisez la part payée en points. Avec plusieurs caisses, la caisse doit être en ligne pour obtenir les points du client.',
      loyalty_redeem_below_minimum: 'Trop peu de points pour un paiement : le gérant a fixé un minimum.',
      loyalty_redeem_cap_exceeded:
        "Ce montant dépasse ce qu'un ticket peut payer en points (plafond fixé par le gérant).",
      loyalty_tills_not_synced:
        "Une autre caisse du magasin n'est pas encore synchronisée : les points de ce client ne peuvent pas être utilisés ici tant qu'elle ne l'est pas. Connectez-la à internet, puis réessayez.",
      loyalty_sales_quarantined:
        "Une vente payée avec des points est en attente de vérification sur le serveur : les points ne peuvent pas être utilisés tant qu'elle n'est pas réglée. Contactez le support {brand}.",
      loyalty_points_exhausted:
        'Les points de ce client sont épuisés, ou une autre caisse les utilise en ce moment. Réessayez dans quelques minutes.',

      // Outlets, staff directory, join codes, outlet catalogue and central promotions.
      outlet_not_found: 'Magasin introuvable.',
      staff_not_synced:
        "Le compte du propriétaire n'est pas encore arrivé dans le cloud. Réessayez dans un instant.",
      staff_sync_disabled:
        "Le cloud n'accepte pas encore plusieurs caisses (clé de chiffrement des comptes non configurée).",
      join_code_invalid: 'Code inconnu. Vérifiez-le.',
      join_code_used: 'Ce code a déjà servi. Demandez-en un nouveau.',
      join_code_expired: 'Ce code a expiré (15 minutes). Demandez-en un nouveau.',
      join_code_wrong_outlet: 'Ce code inscrit la caisse dans un autre magasin.',
      product_not_listed: "Ce produit n'est pas vendu dans ce magasin (assortiment du magasin).",
      outlet_product_not_found:
        'Magasin ou produit inconnu du cloud : synchronisez le catalogue puis réessayez.',
      promotion_outlets_invalid:
        "Une promotion s'applique à tous les magasins ou à au moins un magasin choisi.",
      promotion_central_read_only:
        "Cette promotion est gérée par le propriétaire depuis l'espace propriétaire : elle ne se modifie pas sur la caisse.",

      // Café and table-service packs, floor and checks.
      cafe_pack_disabled: "Le pack café n'est pas activé sur cette caisse.",
      cafe_pack_busy:
        'Impossible de désactiver le pack café : des commandes sont encore ouvertes ou des tickets cuisine ne sont pas arrivés.',
      product_sold_out: "Produit épuisé aujourd'hui : retirez-le du ticket.",
      restaurant_needs_cafe: "Activez d'abord le pack café : le service à table s'appuie sur lui.",
      restaurant_pack_on: "Désactivez d'abord le service à table : il s'appuie sur le pack café.",
      restaurant_pack_busy:
        'Impossible de désactiver le service à table : des additions sont encore ouvertes sur des tables.',
      restaurant_pack_disabled: "Le service à table n'est pas activé sur cette caisse.",
      restaurant_area_not_found: "Cette zone n'existe plus : rechargez le plan.",
      restaurant_table_not_found: "Cette table n'existe plus : rechargez le plan.",
      restaurant_table_label_taken: 'Une autre table porte déjà ce nom.',
      restaurant_table_busy: "Cette table a une addition ouverte : encaissez-la ou déplacez-la d'abord.",
      restaurant_area_not_empty: "Cette zone a encore des tables : supprimez-les ou déplacez-les d'abord.",
      restaurant_floor_invalid: 'Ces valeurs ne sont pas valables pour le plan de salle.',
      restaurant_check_not_yours:
        'Cette table est servie par un autre serveur : demandez-lui, ou à un gérant de changer de serveur.',
      restaurant_course_locked:
        'Ce plat est déjà parti en cuisine : sa suite (entrée, plat, dessert) ne peut plus changer.',
      restaurant_void_reason_required: 'Retirer un article déjà envoyé en cuisine demande un motif.',
      restaurant_covers_invalid: 'Indiquez le nombre de couverts (de 1 à 99).',
      restaurant_course_invalid: "Cette suite n'existe pas sur cette addition.",
      restaurant_not_a_check: "Cette commande n'est pas une addition de table.",
      restaurant_nothing_to_fire: 'Toutes les suites de cette table sont déjà réclamées.',
      restaurant_server_not_found: "Ce serveur n'existe plus ou est désactivé.",
      restaurant_transfer_refused: 'Ces articles ne peuvent pas être déplacés ainsi.',
      restaurant_comp_refused: 'Cet article ne peut pas être offert ainsi.',
      restaurant_line_comped:
        "Cet article est offert : annulez l'offert avant de le modifier (le retirer reste possible).",
      restaurant_floor_managed_by_hub:
        'Le plan de salle est géré par la caisse principale (T1) : modifiez-le sur cette caisse.',
      restaurant_join_open_checks:
        'Encaissez ou clôturez les additions ouvertes avant de rejoindre la caisse principale.',

      // Café orders, options, combos, tips and kitchen tickets.
      modifier_selection_invalid:
        "Choix d'options incomplet ou invalide : rouvrez « Options / note » sur la ligne.",
      combo_selection_invalid: 'Formule incomplète ou invalide : retirez-la et composez-la à nouveau.',
      kitchen_note_too_long: 'La note pour la cuisine dépasse 140 caractères.',
      cafe_order_line_money_forbidden:
        'Une commande envoyée en cuisine ne peut pas porter de remise sur un article ni de prix modifié.',
      cafe_order_not_found: 'Commande introuvable sur cette caisse.',
      cafe_order_revision_conflict: 'La commande a été modifiée entre-temps — rechargée',
      cafe_order_lines_not_allowed:
        "Une commande ouverte s'encaisse telle qu'envoyée : modifiez-la d'abord pour changer ses articles.",
      cafe_order_price_changed:
        "Le prix a changé depuis l'envoi — modifiez la commande pour confirmer le nouveau total",
      cafe_order_no_change: "Rien n'a changé dans la commande : rien n'est renvoyé en cuisine.",
      cafe_order_not_open: "Cette commande n'est plus ouverte (déjà payée ou annulée).",
      cafe_order_paid_change_needs_refund:
        'Commande déjà payée : seuls les choix et les notes peuvent changer. Pour retirer ou changer un article, remboursez-le.',
      cafe_order_reason_required: 'Indiquez le motif.',
      cafe_order_not_paid: "Cette commande n'est pas encore payée : annulez-la plutôt.",
      cafe_order_addition_refused: "On ne peut plus ajouter d'articles à cette commande.",
      tip_invalid: 'Pourboire invalide : vérifiez le montant et le moyen de paiement.',
      tips_disabled: 'Les pourboires sont désactivés : activez-les dans Reçus et impression.',
      tip_reversal_refused: 'Ce pourboire ne peut pas être annulé.',
      tax_mode_rate_invalid: 'Taux par mode invalide : un taux TTC seulement, de 0 à 100.',
      cafe_refund_sale_required:
        'Cette commande a été payée en plusieurs fois : choisissez la vente à rembourser.',
      cafe_order_sale_unknown: 'Cette vente ne fait pas partie de la commande : rechargez la commande.',
      cafe_line_id_duplicate: 'Ligne de commande en double : rechargez la commande.',
      cafe_line_id_unknown: 'Cette ligne ne fait pas partie de la commande : rechargez la commande.',
      idempotency_key_reused:
        'Cette opération a déjà été enregistrée avec un autre contenu : rechargez puis recommencez.',
      use_cafe_refund:
        "Vente d'une commande café : remboursez-la depuis la commande (Commandes › Payées › Rembourser).",
      kitchen_ticket_use_cafe_actions:
        "Ticket cuisine : utilisez l'alerte cuisine (Afficher, Déjà reçu en cuisine, Imprimer à la caisse).",
      kitchen_ticket_not_found: 'Ticket cuisine introuvable.',
      kitchen_ticket_superseded:
        'Ce ticket cuisine a été remplacé par une version plus récente de la commande.',
      kitchen_station_not_configured: "Aucune imprimante n'est configurée pour ce poste (cuisine ou bar).",
      cafe_open_orders: 'Des commandes envoyées en cuisine ne sont pas encore payées.',

      // Combos and options setup, expenses, kitchen screens, café tills and kitchen stations.
      combo_invalid: 'Formule invalide : vérifiez le nom, le prix et les choix de chaque étape.',
      modifier_group_invalid:
        "Groupe d'options invalide : vérifiez le nom, le minimum, le maximum et les options par défaut.",
      kds_disabled: "L'écran cuisine n'est pas activé sur cette caisse.",
      customer_display_lan_off: "Activez d'abord « Écran client sur tablette ».",
      expense_not_found: 'Cette dépense ou cette catégorie est introuvable. Actualisez la page.',
      money_account_not_found: 'Ce compte est introuvable. Actualisez la page.',
      expense_state:
        'Opération impossible : solde du compte insuffisant, session de caisse fermée, ou dépense, catégorie ou compte déjà annulé ou archivé.',
      pairing_code_invalid: "Code d'association invalide ou expiré.",
      cafe_order_other_till:
        'Cette commande est tenue par une autre caisse : utilisez « Reprendre ici » ou encaissez sur cette caisse-là.',
      cafe_handover_refused: "L'autre caisse n'a pas cédé la commande.",
      cafe_handover_timeout: "L'autre caisse ne répond pas : encaissez sur cette caisse-là.",
      cafe_menu_file_invalid: "Ce fichier de menu n'est pas valable.",
      cafe_menu_cloud_managed: 'Le menu café est géré depuis le tableau de bord web : modifiez-le là-bas.',
      cafe_till_limit: 'Nombre maximal de caisses atteint (4).',
      cafe_till_is_secondary:
        "Cette caisse est reliée à la caisse principale : l'écran cuisine se règle sur la caisse principale.",
      cafe_till_is_hub:
        "Cette caisse fait tourner l'écran cuisine : elle est la caisse principale et ne peut pas rejoindre une autre caisse.",
      cafe_hub_has_secondaries:
        "Des caisses sont associées à cette caisse principale : dissociez-les avant de désactiver l'écran cuisine.",
      till_refused: 'La caisse principale a refusé cette caisse.',
      hub_unreachable: "Aucune caisse principale ne répond à cette adresse. Vérifiez l'adresse et le Wi-Fi.",
      not_a_till_code:
        'Ce code associe un écran, pas une caisse : demandez « Associer une caisse » sur la caisse principale.',
      hub_mismatch:
        "La caisse qui répond à cette adresse n'a pas prouvé être la caisse principale : liaison refusée. Vérifiez l'adresse, ou associez de nouveau.",
      secure_refused:
        'Chiffrement refusé : « Exiger le chiffrement » est activé sur la caisse principale. Associez cette caisse de nouveau.',
      kds_screen_not_found: 'Écran introuvable : il a peut-être été révoqué.',
      kds_screen_not_pending: "Cet écran n'attend plus de confirmation (déjà associé, refusé ou expiré).",
      kds_card_changed: "La commande a changé entre-temps à l'écran — rechargée.",
      kds_card_cancelled: 'Commande annulée — ne pas préparer.',
      kds_card_not_ready: "Cette commande n'est pas prête ou date de plus d'une heure.",
      kitchen_station_on_screen:
        "Ce poste envoie ses tickets à l'écran cuisine : « Reçu » et « Prêt » se touchent sur l'écran.",
      kitchen_station_invalid: "Ce poste n'est pas valable.",
      kitchen_station_label_taken: 'Un autre poste porte déjà ce nom.',
      kitchen_station_in_use:
        "Ce poste est encore utilisé : retirez-le des produits, catégories, options et écrans d'abord.",
      kitchen_station_cancelled: 'Commande annulée à ce poste : rien à préparer.',
      kitchen_ticket_undelivered:
        "Le ticket n'est pas encore parti en cuisine : utilisez « Déjà reçu en cuisine » ou « Imprimer à la caisse ».",
      kitchen_station_changed:
        'La commande a changé : vérifiez la nouvelle version avant de la marquer prête.',
      kitchen_station_not_found: 'Aucun ticket cuisine pour ce poste.',
      cafe_order_closed: 'Commande annulée ou déjà remise.',

      // Notifications, screens and generic answers.
      invalid_phone: 'Numéro invalide : un mobile marocain commence par 06 ou 07 et compte 10 chiffres.',
      notify_consent_required: "Cochez l'accord du client pour enregistrer son numéro.",
      notify_unavailable: "Aucun envoi de SMS n'est configuré sur cette caisse.",
      not_found: 'Introuvable.',
      screen_unauthorized: 'Écran non associé ou révoqué — associez-le de nouveau depuis la caisse.',
      screen_pending: 'Écran en attente de confirmation sur la caisse.',
      too_many_requests: 'Trop de demandes — réessayez dans un instant.',

      // Recipes, ingredients, waste, counts and preparations.
      recipe_product_invalid:
        'Recette impossible pour ce produit : il doit être actif, vendu à la pièce, sans suivi par lot, et ne pas être lui-même un ingrédient.',
      recipe_ingredient_invalid:
        'Ingrédient refusé : il doit être marqué ingrédient, non retiré, sans suivi par lot et sans recette, avec une seule ligne par ingrédient.',
      recipe_quantity_invalid:
        'Quantité invalide dans la recette : plus que 0, au plus 1000 unités de stock, 3 décimales au plus.',
      recipe_effect_invalid:
        "Effet d'option invalide : vérifiez l'option (liée au produit et active), l'ingrédient visé, le facteur (0 à 10) et les doublons.",
      recipe_version_conflict: 'La recette a été modifiée entre-temps — rechargée.',
      recipe_request_conflict:
        'Cette recette a déjà été enregistrée avec un autre contenu : rechargez puis recommencez.',
      ingredient_request_conflict:
        "Cet ingrédient a déjà été créé avec d'autres valeurs : rechargez la liste.",
      ingredient_in_use:
        "Ingrédient encore utilisé par une recette ou une option : retirez-le d'abord de celles-ci.",
      ingredient_lot_tracked:
        'Produit suivi par lot : il ne peut pas être un ingrédient, et un ingrédient ou un produit avec recette ne passe pas en suivi par lot.',
      ingredient_pack_invalid:
        "Format d'achat invalide : un nom de 1 à 40 caractères, un contenu plus que 0 et au plus 100000, 8 formats au plus.",
      ingredient_sellable_invalid:
        "Pour vendre cet ingrédient à la caisse, donnez-lui d'abord un prix de vente (Catalogue).",
      ingredient_not_sellable: 'Cet article est un ingrédient : il ne se vend pas à la caisse.',
      ingredient_count_required:
        "Ingrédient du pack café : comptez-le avec la feuille d'inventaire (Recettes et coûts › Inventaire).",
      waste_invalid: 'Perte invalide : vérifiez le motif, les lignes et les quantités.',
      waste_request_conflict:
        'Cette perte a déjà été enregistrée avec un autre contenu : rechargez puis recommencez.',
      count_invalid:
        'Inventaire invalide : quantités de 0 à 1 000 000, 3 décimales au plus, une ligne par ingrédient, 200 lignes au plus.',
      count_request_conflict:
        'Cet inventaire a déjà été enregistré avec un autre contenu : rechargez puis recommencez.',
      cafe_option_sold_out: "Option épuisée aujourd'hui : choisissez-en une autre.",
      cafe_option_not_found: 'Option introuvable : rechargez le menu.',
      period_invalid: "Période invalide : vérifiez les dates (366 jours au plus) ou l'inventaire choisi.",
      preparation_invalid: 'Préparation invalide : vérifiez la formule (ingrédients, quantités, rendement).',
      preparation_version_conflict: 'La formule a été modifiée entre-temps : rechargez-la puis recommencez.',
      production_invalid: 'Production invalide : vérifiez le nombre de fournées et la quantité obtenue.',
      production_request_conflict:
        'Cette production a déjà été enregistrée avec un autre contenu : rechargez puis recommencez.',

      // Product images.
      image_invalid: "Cette image n'est pas acceptée : choisissez une photo JPEG, PNG ou WebP.",
      image_too_large: 'Image trop lourde : choisissez une autre photo.',
      no_image: "Ce produit n'a pas de photo.",
    }),
  ),
);
