import { markTranslatable } from '../../language/translate.ts';

/** Recipes, ingredients, waste, counts and preparations. */
export const RECIPES_MESSAGES = markTranslatable({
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
  ingredient_request_conflict: "Cet ingrédient a déjà été créé avec d'autres valeurs : rechargez la liste.",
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
  period_invalid: "Période invalide : vérifiez les dates (366 jours au plus) ou l'inventaire choisi.",
  preparation_invalid: 'Préparation invalide : vérifiez la formule (ingrédients, quantités, rendement).',
  preparation_version_conflict: 'La formule a été modifiée entre-temps : rechargez-la puis recommencez.',
  production_invalid: 'Production invalide : vérifiez le nombre de fournées et la quantité obtenue.',
  production_request_conflict:
    'Cette production a déjà été enregistrée avec un autre contenu : rechargez puis recommencez.',
});
