#pragma once
#include "setups/rules/window.h"

// The rules know nothing of each other. These make one piece of advice of their findings; the rest keep their
// order.
namespace setups {

void drop_bottoming_cured_by_softer_springs(IssueList& issues);

// Of findings that move it both ways, the direction of the best-supported one stays.
void resolve_direction_conflict(IssueList& issues, SetupParameter parameter);
void collapse_duplicate_arb_recommendations(IssueList& issues);

// All that is done to the whole list of a pass. Returns those whose lever cannot be moved: true all the same.
IssueList filter_issues(IssueList& issues, const rules::Window& window);

}
