import { outlineOf, treeOf } from '@shared/testTree';
import type { Db } from './database';
import { GuideRepo } from './guides';
import { StepRepo } from './steps';
import { testLibrary } from './testLibrary';

export class TestGuide {
  readonly id: string;
  readonly steps: StepRepo;

  /** A guide with the steps of an outline such as "A B(C)", each titled with its letter. */
  constructor(
    readonly db: Db,
    outline: string,
  ) {
    this.id = new GuideRepo(db).create().id;
    this.steps = new StepRepo(db);
    for (const { id, parentId } of treeOf(outline)) {
      this.steps.create(this.id, { title: id, parentId: parentId && this.find(parentId) });
    }
  }

  /** The id of the first step with this title. */
  find(title: string): string {
    return this.steps.listAll(this.id).find((step) => step.title === title)!.id;
  }

  ids(titles: Iterable<string>): string[] {
    return [...titles].map((title) => this.find(title));
  }

  /** The live steps. */
  get outline(): string {
    return outlineOf(this.steps.list(this.id), (id) => this.steps.require(id).title);
  }

  get changedAt(): string {
    return new GuideRepo(this.db).require(this.id).updatedAt;
  }
}

export function testGuide(outline: string): TestGuide {
  return new TestGuide(testLibrary().db, outline);
}
