/*
 * Draws the searchable list of support articles. The search text in appState is normalised once,
 * each article is tested against it, and the matches become a grid of panels, or a hint when none
 * is left.
 */
import type { SupportKnowledgeArticle } from "../../shared/contracts";
import { appState } from "../records/state";
import { emptyState, filters, panel, panelBody, searchBox } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { categoryNames, formatDayMonthShort } from "./tickets";

function isAbout({ title, summary, keywords }: SupportKnowledgeArticle, query: string): boolean {
  // The fields are joined by spaces, so a query can match across two neighbours. Only the article
  // is lowered here: the query must come in lower case already.
  return [title, summary, ...keywords].join(" ").toLowerCase().includes(query);
}

/** Answers to the usual questions, for customers and operators alike. */
export function renderSupportKnowledge(): Markup {
  const { supportKnowledgeArticles, supportKnowledgeSearch } = appState;
  // For comparison only; the search box gets the text as typed, or a space at its end would vanish
  // on redrawing. Blanks alone become an empty query, which every text includes, so all articles
  // show.
  const query = supportKnowledgeSearch.trim().toLowerCase();
  const articles = supportKnowledgeArticles.filter((article) => isAbout(article, query));
  return html`
    ${filters({
      id: "support-guides",
      label: "Guide",
      fields: searchBox(
        "Cerca una procedura o una risposta",
        html`data-support-guides value="${supportKnowledgeSearch}"`,
      ),
    })}
    ${
      articles.length > 0
        ? panelBody(html`<div class="grid">${articles.map(renderArticle)}</div>`)
        : emptyState({
            title: "Nessun articolo trovato.",
            text: "Prova con una parola piu breve, o apri una richiesta.",
          })
    }`;
}

function renderArticle({ id, category, title, summary, content, updatedAt }: SupportKnowledgeArticle): Markup {
  return panel({
    id,
    title,
    tools: html`<span class="muted">${categoryNames[category]}</span>`,
    content: html`
      ${panelBody(html`
        <p>${summary}</p>
        <details><summary class="link-button">Apri procedura</summary><p>${content}</p></details>`)}
      <footer class="panel-foot">Aggiornata ${formatDayMonthShort(updatedAt)}</footer>`,
  });
}
