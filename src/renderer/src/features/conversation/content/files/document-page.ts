/** A Word document keeps the words and their order only: this is the sheet on which they stand. */
const STYLE = `
  body { max-width: 44rem; margin: 0 auto; padding: 0.5rem 1.5rem 4rem; color: #1c1c1c; font: 0.9375rem/1.6 system-ui, sans-serif }
  h1, h2, h3, h4, h5, h6 { margin: 1.6em 0 0.5em; font-weight: 600; line-height: 1.25 }
  h1 { font-size: 1.6rem } h2 { font-size: 1.25rem } h3, h4, h5, h6 { font-size: 1rem }
  body > :first-child { margin-top: 0 }
  p, ul, ol, table { margin: 0 0 0.9em }
  table { border-collapse: collapse } td, th { padding: 0.35rem 0.75rem; border: 1px solid #d9d9d9; text-align: start; vertical-align: top }
  td > :last-child, th > :last-child { margin: 0 }
  img { max-width: 100%; height: auto }
  a { color: inherit }`;

export const documentPage = (markup: string): string => `<!doctype html><meta charset="utf-8"><style>${STYLE}</style>${markup}`;
