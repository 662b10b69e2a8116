/** The first JSON object or array of an answer, which models wrap in fences and chatter. */
export function extractJson(answer: string): Record<string, unknown> {
  const text = /```(?:json)?\s*([\s\S]*?)```/i.exec(answer)?.[1] ?? answer;
  const start = text.search(/[{[]/);
  if (start < 0) throw new Error('The AI answer did not contain JSON');
  const open = text[start];
  const close = open === '{' ? '}' : ']';
  let depth = 0;
  let inString = false;
  for (let at = start; at < text.length; at++) {
    const char = text[at];
    if (inString && char === '\\') at++;
    else if (char === '"') inString = !inString;
    else if (!inString && char === open) depth++;
    else if (!inString && char === close && --depth === 0) return parse(text.slice(start, at + 1));
  }
  throw new Error('The AI answer contained incomplete JSON');
}

function parse(json: string): Record<string, unknown> {
  try {
    // Models escape the signs of Markdown too, which JSON doesn't know.
    return JSON.parse(json.replace(/\\(.)/g, (pair, sign) => (/[a-z\d"\\/]/i.test(sign) ? pair : sign)));
  } catch {
    throw new Error('The AI answer couldn’t be read. Try again.');
  }
}
