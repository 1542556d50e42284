#pragma once

namespace korv {

// The games-service SDK's metrics. The numbers reach it as they are.
struct KORVMetric {
    static void addMetric(int first, int second, int third, int fourth);
};

}  // namespace korv
