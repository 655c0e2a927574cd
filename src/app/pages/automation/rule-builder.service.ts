import { Injectable, computed, signal } from '@angular/core';
import { draftOf, newRule, writeRule, type RuleDraft } from './draft.ts';
import type { AutomationRuleRecord } from './rule.ts';

/** The rule that the wizard puts together. */
@Injectable()
export class RuleBuilderService {
  private opened = newRule();
  private readonly before = signal<RuleDraft>({});
  private readonly chosen = signal<RuleDraft>({});

  /** The rule as people see it. */
  readonly draft = computed<RuleDraft>(() => ({ ...this.before(), ...this.chosen() }));

  readonly hasChanges = computed(() => Object.keys(this.chosen()).length > 0);

  /** Without a rule: a new one. */
  initializeNewRule(rule?: Partial<AutomationRuleRecord>): void {
    this.opened = { ...newRule(), ...rule };
    this.before.set(draftOf(this.opened));
    this.chosen.set({});
  }

  /** One or more of the three parts. The others stay. */
  choose(parts: RuleDraft): void {
    this.chosen.update(before => ({ ...before, ...parts }));
  }

  unsetCondition(): void {
    this.choose({ condition: null });
  }

  /**
   * The document to store: the record as it is now, but with all three parts as they stand on this screen. If another phone has
   * changed one of them meanwhile, the home would otherwise do something that nobody has seen together with this trigger.
   */
  getRule(record = newRule()): AutomationRuleRecord {
    const { trigger, conditions, event } = this.opened;
    return writeRule(this.chosen(), { ...record, trigger, conditions, event }, new Date());
  }
}
