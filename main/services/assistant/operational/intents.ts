import type { OperationalIntent } from "../../../../shared/contracts";
import { monthNames } from "../../../../shared/dates";
import { withoutAccents } from "../../../../shared/text";

/** Who owes money to whom, as long as it isn't the tax office. */
function notOfTaxes(...patterns: RegExp[]): RegExp[] {
  const taxes = /^(?!.*\b(f24|iva|tass|impost|tribut|contribut|inps))/;
  return patterns.map(({ source }) => new RegExp(`${taxes.source}.*${source}`));
}

/**
 * What each everyday question sounds like, word stems without accents. The first rule that fits wins: a question about
 * an invoice that is missing among the collections is not yet one about missing documents.
 */
const rules: [OperationalIntent, ...RegExp[]][] = [
  [
    "fattura_non_visibile_incassi",
    /(fattur|document).*(non vedo|non la vedo|non compare|sparit).*(incass|partit.*apert)/,
    /(incass|partit.*apert).*(non vedo|non compare).*fattur/,
  ],
  ["prima_nota_incasso", /prima nota.*(incass|pagament)/, /(incass|pagament).*prima nota/],
  ["registra_incasso_fattura", /(registr|inser).*incass.*fattur/, /fattur.*(registr|inser).*incass/],
  [
    "registra_pagamento_fornitore",
    /(registr|inser).*pagament.*(fornitor|fattur.*passiv)/,
    /(fornitor|fattur.*passiv).*(registr|inser).*pagament/,
  ],
  ["incasso_parziale", /incass.*parzial/, /saldo.*parzial.*client/],
  ["pagamento_parziale", /pagament.*parzial/, /saldo.*parzial.*fornitor/],
  [
    "partite_aperte",
    /partit.*apert/,
    /(client|fornitor)\w* scadut/,
    /(residuo|scaduto).*(incass|pagament|client|fornitor)/,
    /\b(chi|quanto)\b.*\b(mi|ci) dev(e|ono)\b(?! (mandare|inviare|caricare|consegnare))/,
    ...notOfTaxes(
      /\b(mi|ci) devono i clienti/,
      /\b(chi|client\w+)\b.*\bnon (pagano|.*\b(ha|hanno)\b.*\bpagat)/,
      /\b(mi|ci) pagano\b/,
      /fattur\w* (\w+ )?(scadut|insolut|da (incassare|riscuotere|pagare|saldare)|non (ancora )?(pagat|incassat|saldat))/,
      /(client|fornitor)\w* da (incassare|pagare)/,
      /\b(insolut|moros)/,
      /\b(devo|dobbiamo|ho da) (ancora )?(incassare|riscuotere)\b/,
      /\bquant.*\b(devo|dobbiamo) (ancora )?(ricevere|avere)\b/,
      /\b(cosa|quanto|quali fatture|che fatture) (devo|dobbiamo) (ancora )?(pagare|saldare)\b/,
      /\b(a chi|quant\w)\b.*\b(devo|dobbiamo)\b.*\b(soldi|fornitor)/,
      /\bcrediti\b.*\b(debiti|client)/,
      /\bdebiti\b.*\bfornitor/,
      /\ba chi (devo|dobbiamo) (ancora )?pagare\b/,
      /\b(devo|dobbiamo) pagare (qualcosa|qualcuno|altro)\b/,
      /\bquanto (ho|abbiamo|ha) (gia )?(incassato|pagato)\b/,
      /\b(manca|resta|rimane)\w* (ancora )?da (incassare|pagare)\b/,
      /\b(ho|abbiamo) .*\b(debiti|crediti)\b/,
    ),
  ],
  [
    "dove_registro_incasso",
    /(dove|come).*(registr|inser|metto).*(incass|pagament)/,
    /(incass|pagament).*(dove|come).*(registr|inser)/,
  ],
  [
    "movimento_banca_riconciliazione",
    /(come|dove).*(riconcil|colleg).*(moviment|banca|bonific)/,
    /(moviment|banca|bonific).*(come|dove).*(riconcil|colleg)/,
    /^riconcilia\w* .*(moviment|banca|bonific)/,
  ],
  [
    "chiusura_contabile",
    /chiusur.*(contabil|mensil|period|bloccat)/,
    new RegExp(`(posso|si puo|pronto|pronta).*(chiudere|chiusura).*(mese|period|trimestre|${monthNames.join("|")})`),
    new RegExp(`\\bchiud[aeio]\\w* .*\\b(mese|periodo|trimestre|${monthNames.join("|")})\\b`),
    /(checklist|gate).*chiusur/,
    new RegExp(`(chius[aoiu]|chiusura).*\\b(mese|periodo|trimestre|${monthNames.join("|")})\\b`),
    new RegExp(`\\b(${monthNames.join("|")}) e (gia )?chiuso`),
  ],
  [
    "radar_normativo",
    /(radar|novit|aggiornament|impatto).*(normativ|fiscal)/,
    /cosa cambia.*(norma|fisco|adempiment)/,
    /segnalazioni? normativ/,
  ],
  [
    "f24_senza_quietanza",
    /f24.*(senza|manca).*(quietanza|ricevuta)/,
    /(quietanza|ricevuta).*(f24|pagamento)/,
    /(pagato|addebitato).*f24.*(ma|senza).*(ricevuta|quietanza)/,
  ],
  [
    "movimento_banca_non_riconciliato",
    /(moviment|estratto|banca).*(non riconcil|non sono riconcil|da riconcil)/,
    /riconciliazione banc/,
    /(bonific|incass|pagament).*(da abbin|senza match|senza collegamento)/,
    /movimenti? senza (match|abbinamento)/,
    /\b(saldo|quanti soldi|quanto (ho|abbiamo|c'e)|disponibilita|liquidita)\b.*\b(banca|cassa|conto)\b/,
  ],
  [
    "prima_nota_non_quadrata",
    /(prima nota|\bdare\b.*\bavere\b|\bavere\b.*\bdare\b).*(non quadr|differenza|squadr)/,
    /(non quadr|squadr).*(prima nota|contabil)/,
    /(i conti|dare e avere).*(tornano|quadrano)/,
    /moviment\w* .*(sbilanci|non bilanci|non quadra)/,
  ],
  [
    "fattura_non_inviata",
    /(fattur|document).*(non inviat|non sono inviat|non state inviat|non sono state inviat|da inviare).*sdi/,
    /non ho inviat.*fattur/,
    /fattur.*ancora.*inviare/,
    /(quali|che).*(fattur|document).*(devo spedire|sono ferme)/,
    /fattur\w* (da|che devo|ancora da) (mandare|inviare|spedire|trasmettere)/,
  ],
  [
    "stato_sdi",
    /(stato|esito|ricevuta|scarto|consegna|coda).*sdi/,
    /sdi.*(stato|esito|ricevuta|scarto|consegna|coda)/,
    /che fine ha fatto.*fattur/,
    /fattur.*(e arrivata|e partita|arrivata al cliente|e stata scartata)/,
    /\b(ha|ho|ci sono|quali|quante)\b.*fattur\w* scartat/,
  ],
  [
    "fattura_da_registrare",
    /(fattur|document).*(da registr|non registr)/,
    /(registrare|registrazione).*(fattur|document)/,
    /^(cosa|che cosa|quali fatture|quali documenti) (devo|c'e da|ho da) registrare\b/,
    /cosa manca.*prima nota/,
    /fattur.*\b(tutte|sono) .*registrat/,
    /(document|fattur).*(fuori contabilita|non entrat.*contabilita|da contabilizzare|non contabilizzat)/,
  ],
  [
    "documento_mancante",
    /(document|allegat|scontrin|ricevut).*(manc|assent|da caricare|senza (allegat|file))/,
    /(manc|assent).*(document|allegat)/,
    /\bnon .*(mandato|inviato|caricato|consegnato).*document/,
    /\bdev(e|ono) (mandar|inviar|caricar|consegnar).*document/,
  ],
  [
    "f24_da_pagare",
    /f24.*(pagare|da pag|scad|versare|preparare)/,
    /^(gli |i |quali |che |miei )*f24( (di|del|da) .*)?\W*$/,
    /(pagare|versare).*(f24|tribut|\btass[ae]\b|\bimposte\b)/,
    /^(?!chi\b).*\b(pagato|versato)\b.*\bf24\b/,
    /\bf24 scadut/,
    /(ritenut|contribut)\w* (da|che devo) (versare|pagare)/,
    /\bquant\w* .*\b(tasse|imposte)\b/,
    /(delegh|versament).*(aperte|in scadenza|da predisporre)/,
  ],
  [
    "iva_da_controllare",
    /(\biva\b|liquidazione|registri).*(controll|verific|quadra|saldo)/,
    /(controll|verific).*(\biva\b|liquidazione|registri)/,
    /(quanto|quale).*\biva\b.*(devo versare|da versare|risulta)/,
  ],
  [
    "ravvedimento_operoso",
    /ravvedimento/,
    /(omesso|tardivo).*(versamento|pagamento|tribut)/,
    /^(?=.*\b(in ritardo|tardi|dimenticat|saltat)).*\b(iva|f24|tass|impost|tribut|contribut)/,
  ],
  [
    "scadenza_fiscale",
    /(scadenz|adempiment).*(fiscal|\biva\b|lipe|\bcu\b|certificazion|770|redditi|inps|ritenut)/,
    /quando scade|prossime scadenze/,
    /(lipe|certificazion|770|redditi|inps|inail).*scadenz/,
    /^(che|quali|le|mie|sono|ci|ho|prossime|\s)*scadenze( (ho|abbiamo|ci sono|(di|del|della|questa|questo) .*))?\W*$/,
    /cosa scade.*(settimana|mese|trimestre)/,
  ],
  [
    "bilancio_gestionale",
    /(analisi|situazione|stato|andamento).*(bilancio|economica|finanziaria|patrimoniale)/,
    /bilancio gestionale/,
    /come sta andando.*azienda/,
  ],
  [
    "margini_costi_ricavi",
    /margin|\bcosti\b|ricavi|ebitda|redditivita|cash flow/,
    /\bquanto\b.*\b(fattur(ato|o|a|iamo)\b|guadagn|speso|spendo|spendiamo)/,
    /\b(ho|abbiamo|sto|stiamo) (guadagna|perd(endo|uto soldi))/,
    /\b(siamo|sono) in (perdita|utile)\b/,
    /^(il )?fatturato\b/,
  ],
  [
    "attivita_kanban",
    /(kanban|bacheca|schede).*(attivit|scad|assegn|fare|aperte)/,
    /attivit.*kanban/,
    /(cosa|quali).*(e fermo|sono ferme|senza responsabile)/,
  ],
  ["richiesta_cliente", /(richiest|documenti richiesti).*(cliente|studio)/, /(cliente|studio).*(richiest|caricato)/],
  [
    "coda_commercialista",
    /(coda|priorita|clienti critici|revisioni).*(commercialista|studio|clienti)/,
    /(commercialista|studio).*(coda|priorita|revisioni)/,
    /(quale cliente|da quale cliente).*(prima|cominciare|iniziare)/,
    /\bcasi (rossi|critici)\b/,
  ],
  ["report_studio", /(report|relazione).*(studio|cliente|periodic)/, /(genera|prepara).*(report|relazione)/],
  ["sicurezza_backup", /sicurezza|backup|cifratura|\bmfa\b|\bpin\b|ripristino/],
  [
    "core_sync",
    /(\bcore\b|sincronizz|\bserver\b).*(coda|dati|stato|errore|alline|funziona)/,
    /(coda|dati|stato|errore|alline).*(\bcore\b|sincronizz|\bserver\b)/,
    /(dato|fattura|movimento).*(non compare|non arriva).*(app|core|server)/,
  ],
  [
    "cosa_devo_fare_oggi",
    /(cosa|che).*(devo|posso).*(fare|controllare).*\b(oggi|adesso|ora|domani|settimana)\b/,
    /\b(oggi|domani|settimana)\b.*(cosa|che) (devo|c'e da) fare/,
    /(priorita|azioni).*(oggi|giorno)/,
    /^(cosa|che|che cosa) devo fare\W*$/,
    /da dove (devo )?(cominciare|iniziare|comincio|inizio)/,
    /cosa c.e da fare/,
    /\b(riassunto|riepilogo) .*situazione|\bfammi il punto\b/,
    /^(c'e|ci sono|ho) (qualche |dei |degli )?(problem|error|anomali|criticita)\w*\W*$/,
    /ci sono (dei )?(problemi|anomalie|criticita).*(azienda|impresa|attivita)/,
    /(azienda|impresa|attivita).*(ha|presenta|ci sono).*(problemi|anomalie|criticita)/,
    /(va tutto bene|qualcosa non va).*(azienda|impresa|attivita)/,
  ],
];

/** What a question is about that none of the rules foresees: its subject alone. */
const subjects: [OperationalIntent, RegExp][] = [
  [
    "f24_da_pagare",
    /\bf24\b|\b(dev[eo]|dobbiamo|da|dare|pag\w+|vers\w+)\b.*\b(stato|fisco|erario)\b|\btass[ae]\b|^(?!.*\biva\b).*\bvers(o|a|are|iamo)\b/,
  ],
  ["fattura_non_inviata", /^(?=.*\bfattur)(?=.*\b(da|devo|dobbiamo|non|ancora)\b.*\b(invi|mand|sped|trasm))/],
  ["stato_sdi", /^(?=.*\bfattur).*\bscart/],
  ["fattura_da_registrare", /^(?=.*\bfattur)(?=.*\b(registr|contabilizz))/],
  ["coda_commercialista", /\bclient\w*.*\b(pegg|problem|critic|urgen|indietro)/],
  ["scadenza_fiscale", /\bscad(?!en[sz]\w*ario (client|fornitor))|\b(irap|ires|irpef|inail|imu|770)\b/],
  [
    "partite_aperte",
    /\bscaden[sz]\w*ario (client|fornitor)|\bavanz[oa] (da|dai|dagli|ancora|soldi)\b|\b(cosa|che|chi|quanto) (pago|paghiamo)\b|\bnon (mi |ci )?pagan?o?\b|\bquant\w* .*\b(entra|entrano|esce|escono)\b|\b(incass|pagament[oi]\b|riscuo|insolut|sollecitare|soldi|debiti|crediti)|\b(dev[eo]|dobbiamo|devono|da) (\w+ )?(dare|prendere|avere|ricevere|pagare|saldare)\b|\bquant\w* .*\b(dev[eo]|dobbiamo|devono)\b|\bclient\w* .*\b(pag|apert|ritard)/,
  ],
  ["movimento_banca_non_riconciliato", /\b(banca|conto corrente|estratto conto)\b/],
  [
    "prima_nota_non_quadrata",
    /\b(prima nota|quadr(a|ano|at\w+|are)|movimenti|registrazioni|scritture)\b|\bdare\b.*\bavere\b/,
  ],
  [
    "margini_costi_ricavi",
    /\b(spes[aeio]|spend|cost[aoi]|ricav|guadagn|fatturat[oi]|utile|perdita|ho perso|vendut|entrate|uscite|confront|rimett|(acquisti|vendite|imponibile)\b(?!.*\b(iva|registr|ester|intra)))/,
  ],
];

/** What a question may be about, the likeliest first; by its subject alone only where that is asked for. */
export function operationalIntents(question: string, bySubject: boolean): OperationalIntent[] {
  const text = normalize(question);
  const found = [...rules, ...(bySubject ? subjects : [])].filter(([, ...patterns]) =>
    patterns.some((pattern) => pattern.test(text)),
  );
  return found.map(([intent]) => intent);
}

/** What an everyday question asks; nothing for any other. */
export function classifyOperationalIntent(question: string): OperationalIntent | undefined {
  const text = normalize(question).replace(/\bnn\b/g, "non");
  return rules.find(([, ...patterns]) => patterns.some((pattern) => pattern.test(text)))?.[0];
}

/** Letters as the rules write them; punctuation stays. */
export function normalize(text: string): string {
  return withoutAccents(text).toLowerCase().replaceAll("’", "'").trim();
}
