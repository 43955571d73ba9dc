/*
 * Checks what duplicating a section of the sidebar does to its agents and to the order of
 * sections. The layout is built through calls to the application, the copy is made through the
 * menu in the page, and the result is read back through calls again.
 */
import { expect, test } from 'vitest';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';

test('a section is copied with the agents that a person sees in it, and stands behind the first one', async () => {
  await using application = await startApplication();
  const { page } = application;
  const otto = await AgentUnderTest.create(application, 'Otto');
  const { sections } = await askAgents(application, 'mutateSidebarLayout', { type: 'create', name: 'Office', agentId: otto.id });
  for (const name of ['Pip', 'Juno']) {
    const { id: agentId } = await AgentUnderTest.create(application, name);
    // With null for `beforeAgentId` the agent goes to the end, which gives Otto, Pip, Juno.
    const place = { agentId, sectionId: sections[0]!.id, beforeAgentId: null };
    await askAgents(application, 'mutateSidebarLayout', { type: 'move-agent', ...place });
    // Pip stays in the section but is hidden, so the copy must leave Pip out.
    if (name === 'Pip') await askAgents(application, 'setAgentHidden', { agentId, hidden: true });
  }
  // Without a section behind `Office`, a copy put at the very end would look the same as one put
  // right after it.
  await askAgents(application, 'mutateSidebarLayout', { type: 'create', name: 'Last' });

  await page.getByRole('button', { name: 'Options of Office' }).click();
  await page.getByRole('menuitem', { name: 'Duplicate' }).click();
  await eventually(async () => {
    const layout = await askAgents(application, 'getSidebarLayout');
    const agents = await askAgents(application, 'listAgents');
    const nameOf = (id: string) => layout.sections.find((section) => section.id === id)?.name;
    const membersOf = (name: string) =>
      layout.agentOrder
        .filter((id) => nameOf(layout.agentAssignments[id] ?? '') === name)
        .map((id) => agents.find((agent) => agent.id === id)?.name);
    // Entries of the order that are no section have no name and are dropped before the comparison.
    expect(layout.order.map(nameOf).filter(Boolean)).toEqual(['Office', 'Office 2', 'Last']);
    expect(membersOf('Office')).toEqual(['Otto', 'Pip', 'Juno']);
    expect(membersOf('Office 2')).toEqual(['Otto copy', 'Juno copy']);
  });
});
