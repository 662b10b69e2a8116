/** What the AI features send, and the readers of what comes back. */
export { isAutoTitle } from './autoTitle';
export { withInstructions } from './instructions';
export { parseRewriteAnswer, REWRITE_ACTIONS, type RewriteAction, rewritePrompt } from './rewrite';
export { parseAltAnswer, parseStepAnswer, stepContext, stepWriterPrompt } from './step';
export {
  introToHtml,
  parseSummaryAnswer,
  type SummaryAnswer,
  type SummaryInput,
  summaryPrompt,
} from './summary';
export { textToHtml } from './text';
export { batchSegments, parseTranslateAnswer, type TranslationSegment, translatePrompt } from './translate';
