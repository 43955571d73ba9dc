/** ordinary: no task queue has a say. held: the lane waits. admitted: the task queue lets it start. */
export type QueueAdmission = 'ordinary' | 'held' | 'admitted';

export interface TaskQueues {
  admission(deliveryId: string): QueueAdmission;
}

/** There are no task queues yet. */
export const noTaskQueues: TaskQueues = { admission: () => 'ordinary' };
