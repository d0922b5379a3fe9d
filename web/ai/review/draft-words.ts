/** Words in a draft that somebody should look at twice. */

export const moneyWordsPattern =
  /\b(?:invoice|refund|payment|paid|charge|charged|charges|receipt|balance|amount|credit|price|quote|order)\b|\$ ?\d/i;

export const attachmentWordsPattern =
  /\b(?:attached|attachment|enclosed)\b|\bfind (?:the|your|our) (?:invoice|receipt|document|statement|form)\b/i;
