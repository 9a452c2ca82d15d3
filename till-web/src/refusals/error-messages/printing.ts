import { markTranslatable } from '../../language/translate.ts';

/** The receipt printer and its queue. */
export const PRINTING_MESSAGES = markTranslatable({
  printer_not_configured: "Aucune imprimante ticket n'est configurée sur ce poste.",
  printer_unreachable:
    "L'imprimante ne répond pas. Vérifiez qu'elle est allumée et branchée au réseau. La vente est bien enregistrée.",
  printer_timeout:
    "L'imprimante ne répond pas. Vérifiez qu'elle est allumée et branchée au réseau. La vente est bien enregistrée.",
  printer_connect_timeout:
    "L'imprimante ne répond pas. Vérifiez qu'elle est allumée et branchée au réseau. La vente est bien enregistrée.",
  printer_write_failed:
    "L'imprimante ne répond pas. Vérifiez qu'elle est allumée et branchée au réseau. La vente est bien enregistrée.",
  print_job_not_found: "Ce ticket n'est plus dans la file d'impression.",
});
