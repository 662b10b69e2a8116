import { randomUUID } from 'node:crypto';
import type { DocumentTemplate } from '@shared/export/template';
import { BUILT_IN_TEMPLATES, isBuiltIn } from '@shared/export/template/builtInTemplates';
import { normalizeTemplate } from '@shared/export/template/normalizeTemplate';
import { objectOrNull, parseJson } from '@shared/json';
import { PlainError } from '../errors';
import { type Clock, type Db, nowIso } from './database';

const MAX_LENGTH = 8 * 1024 * 1024;
const MAX_ID = 80;

/** The page designs that people make. Every question for a design is answered from the built-in ones too. */
export class TemplateRepo {
  constructor(
    private readonly db: Db,
    private readonly now: Clock = nowIso,
  ) {}

  list(): DocumentTemplate[] {
    const rows = this.db.prepare('SELECT id, data FROM doc_templates ORDER BY name COLLATE NOCASE').all();
    return [...BUILT_IN_TEMPLATES, ...(rows as TemplateRow[]).map(toTemplate)];
  }

  get(id: string): DocumentTemplate | null {
    const builtIn = BUILT_IN_TEMPLATES.find((design) => design.id === id);
    if (builtIn) return builtIn;
    const row = this.db.prepare('SELECT id, data FROM doc_templates WHERE id = ?').get(id);
    return row ? toTemplate(row as TemplateRow) : null;
  }

  /** Saving a built-in design makes a copy of it; the answer's id is the one to go on with. */
  save(design: unknown): DocumentTemplate {
    const template = normalizeTemplate(design);
    if (isBuiltIn(template.id) || template.id.length > MAX_ID) template.id = randomUUID();
    const data = JSON.stringify(template);
    if (data.length > MAX_LENGTH)
      throw new PlainError('This design is too large. Use smaller images for logos and pictures.');
    this.db
      .prepare(
        `INSERT INTO doc_templates (id, name, data, created_at, updated_at) VALUES (@id, @name, @data, @time, @time)
         ON CONFLICT (id) DO UPDATE SET name = @name, data = @data, updated_at = @time`,
      )
      .run({ id: template.id, name: template.name, data, time: this.now() });
    return template;
  }

  /** Adds the design of a design file under a name that is free. */
  import(text: string): DocumentTemplate {
    if (text.length > MAX_LENGTH) throw new PlainError('This file is too large to be a Dovra design.');
    const design = objectOrNull(parseJson(text))?.dovraTemplate;
    if (typeof design !== 'object' || design === null)
      throw new PlainError('This file isn’t a Dovra design.');
    const template = normalizeTemplate(design);
    const taken = this.list().map(({ name }) => name);
    let { name } = template;
    for (let count = 2; taken.includes(name); count += 1) name = `${template.name} (${count})`;
    return this.save({ ...template, id: randomUUID(), name });
  }

  /** The text of the design's file. */
  exportJson(id: string): string {
    const design = this.get(id);
    if (!design) throw new PlainError('That design no longer exists');
    const { builtIn: _, ...dovraTemplate } = design;
    return JSON.stringify({ dovraTemplate, exportedAt: this.now() }, null, 2);
  }

  delete(id: string): void {
    this.db.prepare('DELETE FROM doc_templates WHERE id = ?').run(id);
  }
}

interface TemplateRow {
  id: string;
  data: string;
}

function toTemplate({ id, data }: TemplateRow): DocumentTemplate {
  return { ...normalizeTemplate(parseJson(data, {})), id };
}
