interface Received {
  number?: string;
  date?: string;
  type?: string;
  supplier?: string;
  /** The VAT number of whom it is addressed to; by default that of a new archive's company. */
  customer?: string;
  /** What stands beside the number: withholding, stamp duty, discounts, the total. */
  general?: string;
  related?: string;
  /** What stands on its lines. */
  goods?: string;
  /** Where the supplier charges no VAT, why. */
  nature?: string;
  /** The supplier's. */
  country?: string;
  /** Of each line the taxable amount and, as its summary has it, the VAT at 22 %. */
  lines?: [taxable: number, vat: number][];
  payments?: number[];
}

const decimal = (amount: number) => amount.toFixed(2);

/** An invoice of a supplier, of 1.000,00 euro plus VAT. */
export function receivedXml(parts: Received = {}): string {
  const { number = "1", date = "2026-03-10", type = "TD01", general = "", related = "", payments = [] } = parts;
  const { supplier = "09876543217", customer = "12345678901", lines = [[1000, 220]], goods = "Merce" } = parts;
  const { country = "IT", nature } = parts;
  const rate = `<AliquotaIVA>${nature ? "0.00" : "22.00"}</AliquotaIVA>${nature ? `<Natura>${nature}</Natura>` : ""}`;
  const party = (name: string, vat: string, regime = "", paese = "IT") => `
    <DatiAnagrafici><IdFiscaleIVA><IdPaese>${paese}</IdPaese><IdCodice>${vat}</IdCodice></IdFiscaleIVA>
      <Anagrafica><Denominazione>${name}</Denominazione></Anagrafica>${regime}</DatiAnagrafici>
    <Sede><Indirizzo>Via Roma 1</Indirizzo><CAP>20100</CAP><Comune>Milano</Comune><Provincia>MI</Provincia><Nazione>${paese}</Nazione></Sede>`;
  const [taxable, vat] = [0, 1].map((side) => lines.reduce((sum, line) => sum + line[side]!, 0)) as [number, number];
  return `<?xml version="1.0" encoding="UTF-8"?>
<p:FatturaElettronica versione="FPR12" xmlns:p="http://ivaservizi.agenziaentrate.gov.it/docs/xsd/fatture/v1.2">
  <FatturaElettronicaHeader>
    <DatiTrasmissione><IdTrasmittente><IdPaese>IT</IdPaese><IdCodice>${supplier}</IdCodice></IdTrasmittente>
      <ProgressivoInvio>1</ProgressivoInvio><FormatoTrasmissione>FPR12</FormatoTrasmissione>
      <CodiceDestinatario>0000000</CodiceDestinatario></DatiTrasmissione>
    <CedentePrestatore>${party("Fornitore Srl", supplier, "<RegimeFiscale>RF01</RegimeFiscale>", country)}</CedentePrestatore>
    <CessionarioCommittente>${party("Cliente Srl", customer)}</CessionarioCommittente>
  </FatturaElettronicaHeader>
  <FatturaElettronicaBody>
    <DatiGenerali>
      <DatiGeneraliDocumento><TipoDocumento>${type}</TipoDocumento><Divisa>EUR</Divisa><Data>${date}</Data>
        <Numero>${number}</Numero>${general}</DatiGeneraliDocumento>${related}
    </DatiGenerali>
    <DatiBeniServizi>${lines
      .map(
        ([amount], place) => `
      <DettaglioLinee><NumeroLinea>${place + 1}</NumeroLinea><Descrizione>${goods}</Descrizione>
        <PrezzoUnitario>${decimal(amount)}</PrezzoUnitario><PrezzoTotale>${decimal(amount)}</PrezzoTotale>
        ${rate}</DettaglioLinee>`,
      )
      .join("")}
      <DatiRiepilogo>${rate}<ImponibileImporto>${decimal(taxable)}</ImponibileImporto>
        <Imposta>${decimal(vat)}</Imposta></DatiRiepilogo>
    </DatiBeniServizi>${payments
      .map(
        (amount) => `
    <DatiPagamento><CondizioniPagamento>TP02</CondizioniPagamento><DettaglioPagamento>
      <ModalitaPagamento>MP05</ModalitaPagamento><DataScadenzaPagamento>2026-04-30</DataScadenzaPagamento>
      <ImportoPagamento>${decimal(amount)}</ImportoPagamento></DettaglioPagamento></DatiPagamento>`,
      )
      .join("")}
  </FatturaElettronicaBody>
</p:FatturaElettronica>`;
}
