#pragma once

#include <memory>
#include <vector>

#include "Network/UrlLoader/UrlLoadObject.h"
#include "Network/UrlLoader/UrlLoaderProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "QK/QKSingleton.h"

class Task;

// Runs downloads, each at once on a thread of its own, and keeps the links to their hosts open for the next ones.
// Every download that fails is reported to the client API. Main thread only.
class UrlLoader : public QKCallableProtocol, public QKSingleton<UrlLoader> {
public:
    using Load = std::shared_ptr<UrlLoadObject>;

    UrlLoader();
    ~UrlLoader() override;

    void loadObject(Load load);  // once for each load

private:
    // The oldest idle loader of the load's host, or a new one. An old one keeps the headers and the following of
    // redirects that earlier loads asked for.
    std::unique_ptr<HttpLoader> getSuitableLoader(const Load& load);

    void threadLoadElement(Task* task, Load load);
    static int onLoadProgress(void* load, double downloadTotal, double downloaded, double uploadTotal, double uploaded);

    void loadElementProgress(const Load& load, float fraction);
    void loadElementComplete(const Load& load);
    void loadElementError(const Load& load);
    void takeLoaderBack(const Load& load);

    std::vector<std::unique_ptr<HttpLoader>> freeLoaders;  // idle, the oldest first
};
