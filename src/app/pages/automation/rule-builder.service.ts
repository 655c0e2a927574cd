import { Injectable, computed, signal } from '@angular/core';
import { draftOf, newRule, writeRule, type RuleDraft } from './draft.ts';
import type { AutomationRuleRecord } from './rule.ts';

/** The rule that the wizard puts together. */
@Injectable()
export class RuleBuilderService {
  private readonly before = signal<RuleDraft>({});
  private readonly chosen = signal<RuleDraft>({});

  /** As people see it. */
  readonly draft = computed<RuleDraft>(() => ({ ...this.before(), ...this.chosen() }));

  /** Without a rule: a new one. */
  initializeNewRule(rule?: Partial<AutomationRuleRecord>): void {
    this.before.set(draftOf(rule ?? newRule()));
    this.chosen.set({});
  }

  /** One or more of the three parts. The others stay. */
  choose(parts: RuleDraft): void {
    this.chosen.update(before => ({ ...before, ...parts }));
  }

  unsetCondition(): void {
    this.choose({ condition: null });
  }

  /** The document to store. Of an edited rule only what was chosen here goes into the record as it is now. */
  getRule(record = newRule()): AutomationRuleRecord {
    return writeRule(this.chosen(), record, new Date());
  }
}
