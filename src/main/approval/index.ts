export { createEmailApprovals } from './emailApprovals';
export { ApprovalService } from './service';
